/** Small drawings for the file chooser. Each is a path on a ground of 16 by 16. */
const PATHS = {
  folder:
    'M1.5 4.2c0-.9.6-1.5 1.5-1.5h3.1l1.6 1.7H13c.9 0 1.5.6 1.5 1.5v5.9c0 .9-.6 1.5-1.5 1.5H3c-.9 0-1.5-.6-1.5-1.5z',
  file: 'M4 1.5h5l3.5 3.5v8c0 .9-.6 1.5-1.5 1.5H4.5c-.6 0-1-.4-1-1v-11c0-.6.2-1 .5-1zM9 1.7V5h3.3',
  up: 'M8 13V3.5M3.8 7.5 8 3.3l4.2 4.2',
} as const;

export function fileIcon(kind: keyof typeof PATHS): SVGElement {
  const icon = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  icon.setAttribute('viewBox', '0 0 16 16');
  icon.setAttribute('class', `icon ${kind}`);
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  path.setAttribute('d', PATHS[kind]);
  icon.append(path);
  return icon;
}
