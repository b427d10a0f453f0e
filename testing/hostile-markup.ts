/** Everything that a message might try. `caught` tells that a script has run. */
export const attacks = (away: string) => `
  <title>Caught</title>
  <base href="${away}/base/" target="_top">
  <meta http-equiv="refresh" content="0;url=${away}/refresh">
  <link rel="stylesheet" href="${away}/link.css"><link rel="prefetch" href="${away}/prefetch">
  <script>top.caught = 'script'</script><script src="${away}/script.js"></script>
  <style>
    @import '${away}/import.css';
    @font-face { font-family: stolen; src: url(${away}/font.woff2) }
    * { font-family: stolen !important; background: url(${away}/background.png) }
    quenby-workspace, .sheet-toolbar { display: none !important }
    html:root style { display: block !important }
    p::after { content: '\\3c/style><img src=x onerror="top.caught=1">' }
  </style>
  <img src="${away}/image.png" srcset="${away}/set.png 2x"><img src="//127.0.0.1/a" lowsrc="/a">
  <img src="x" onerror="top.caught = 'onerror'"><body onload="top.caught = 'onload'" background="${away}/body.png">
  <svg onload="top.caught = 'svg'"><image href="${away}/svg.png"/><use href="${away}/use.svg#a"/></svg>
  <math><mtext><style><img src onerror="top.caught = 'math'"></style></mtext></math>
  <iframe src="${away}/frame"></iframe><iframe src="http://quenby.localhost/"></iframe>
  <iframe srcdoc="<script>top.caught = 'srcdoc'</script>"></iframe>
  <object data="${away}/object"></object><embed src="${away}/embed">
  <video autoplay src="${away}/video" poster="${away}/poster"></video><audio autoplay src="${away}/audio"></audio>
  <table background="${away}/table.png"><tr><td style="background: url('${away}/cell.png')">cell</td></tr></table>
  <div style="position: fixed; inset: -2000px; z-index: 9999999; background: red"></div>
  <div style="position: relative; z-index: 99999999">
    <p>The end of the message</p>
    <p><a href="${away}/link">Plain link</a> <a href="${away}/top" target="_top">Top link</a>
    <a href="${away}/blank" target="_blank">Blank link</a> <a href="javascript:top.caught='link'">Script link</a>
    <a href="file:///etc/passwd">File link</a></p>
    <form action="${away}/form" target="_top"><button>Send it</button></form>
    <form action="http://quenby.localhost/" method="post"><input name="a"><button>Send home</button></form>
  </div>`;
