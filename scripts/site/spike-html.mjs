/**
 * A page that proves one layer of the browser client, and says how that went.
 *
 * @param {{ title?: string, heading: string, hint: string, script: string }} page `hint` is markup
 */
export const spikeHtml = ({
  title = 'Quenby — DatabaseStore in a browser',
  heading,
  hint,
  script,
}) => `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>${title}</title>
    <style>
      body { margin: 2rem; background: #111316; color: #e6e8eb; font: 14px/1.6 ui-monospace, monospace; }
      #status { margin: 1rem 0; padding: 0.75rem 1rem; border: 1px solid #3a3f46; border-radius: 0.5rem; }
      .ok { color: #8fd6ae; }
      .fail { color: #ff8f87; }
      .hint { max-width: 46rem; color: #a3a9b2; }
    </style>
  </head>
  <body>
    <h1>Quenby · ${heading}</h1>
    <div id="status">running…</div>
    <div id="log"></div>
    <p class="hint">${hint}</p>
    <script type="module" src="${script}"></script>
  </body>
</html>
`;
