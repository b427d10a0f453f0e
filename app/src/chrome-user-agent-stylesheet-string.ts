/**
 * How our web engine shows the elements of mail that no style sheet speaks of. Written into the
 * elements, it keeps quoted mail in shape where the defaults are others. Only what mail is made of
 * stands here, and nothing that an attribute of the element may say otherwise, such as `align`.
 */
export const userAgentStylesheet = `
p, dl, pre, blockquote, figure, ul, ol, menu { margin-top: 1em; margin-bottom: 1em }
blockquote, figure { margin-left: 40px; margin-right: 40px }
ul, ol, menu { padding-left: 40px }
ul ul, ul ol, ol ul, ol ol { margin-top: 0; margin-bottom: 0 }
dd { margin-left: 40px }

h1, h2, h3, h4, h5, h6 { font-weight: bold }
h1 { font-size: 2em; margin-top: 0.67em; margin-bottom: 0.67em }
h2 { font-size: 1.5em; margin-top: 0.83em; margin-bottom: 0.83em }
h3 { font-size: 1.17em; margin-top: 1em; margin-bottom: 1em }
h4 { margin-top: 1.33em; margin-bottom: 1.33em }
h5 { font-size: 0.83em; margin-top: 1.67em; margin-bottom: 1.67em }
h6 { font-size: 0.67em; margin-top: 2.33em; margin-bottom: 2.33em }

b, strong, th { font-weight: bold }
i, em, cite, dfn, var, address { font-style: italic }
u, ins { text-decoration: underline }
s, strike, del { text-decoration: line-through }
small, sub, sup { font-size: smaller }
big { font-size: larger }
sub { vertical-align: sub }
sup { vertical-align: super }
tt, code, kbd, samp, pre { font-family: monospace }
pre { white-space: pre }
mark { background-color: yellow; color: black }
center { text-align: center }
hr { margin-top: 0.5em; margin-bottom: 0.5em }
`;
