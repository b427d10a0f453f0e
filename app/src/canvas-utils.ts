/**
 * Small pictures drawn on shared surfaces. Each call draws anew on the surface of the last one, so
 * the result has to be used, or copied, before the next call.
 */
import { dragPictures } from './utils/drag-pictures';

/** In pixels of the page; the surfaces have more on fine displays. */
const DRAG_SIZE = { width: 58, height: 55 };
const DRAG_PICTURE_SIZE = 48;
const STACK_TILT = -20 * (Math.PI / 180);
const BADGE = { top: 1, height: 14, textWidth: 30, fontSize: 11, baseline: 12, gradient: 15 };
const BADGES = [
  { below: 10, left: 41, width: 16, center: 49 },
  { below: 100, left: 37, width: 20, center: 46 },
  { below: Infinity, left: 33, width: 25, center: 46 },
];

const RING_SIZE = 20;
const RING_WIDTH = 3;
const RING_STEP = 5;
const TOP_OF_CIRCLE = -Math.PI / 2;

const TRAY_FONT = '26px Quenby-Pro, sans-serif';

// A new picture cannot be drawn at once, so they load with this module, before anything is dragged.
const pictures = {
  threads: loadedPicture(dragPictures.threads),
  contacts: loadedPicture(dragPictures.contacts),
};
const dragSurface = attachedSurface();
const ringSurface = attachedSurface();
const traySurface = document.createElement('canvas');
const ringsByPercent = new Map<string, string>();

/** The picture for the pointer while conversations, or else contacts, are dragged. */
function canvasForDragging(type: string, count: number): HTMLCanvasElement {
  const ratio = devicePixelRatio;
  const context = resized(dragSurface, DRAG_SIZE.width * ratio, DRAG_SIZE.height * ratio);
  dragSurface.style.width = `${DRAG_SIZE.width}px`;
  dragSurface.style.height = `${DRAG_SIZE.height}px`;

  context.scale(ratio, ratio);
  const picture = type === 'threads' ? pictures.threads : pictures.contacts;
  if (count > 1) {
    context.rotate(STACK_TILT);
    context.drawImage(picture, -10, 2, DRAG_PICTURE_SIZE, DRAG_PICTURE_SIZE);
    context.rotate(-STACK_TILT);
  }
  context.drawImage(picture, 0, 0, DRAG_PICTURE_SIZE, DRAG_PICTURE_SIZE);
  drawBadge(context, count, ratio);
  return dragSurface;
}

function drawBadge(context: CanvasRenderingContext2D, count: number, ratio: number): void {
  const { left, width, center } = BADGES.find(badge => count < badge.below)!;
  const fill = context.createLinearGradient(0, 0, 0, BADGE.gradient);
  fill.addColorStop(0, '#4d5563');
  fill.addColorStop(1, '#262b35');
  context.fillStyle = fill;
  context.strokeStyle = 'rgba(0, 0, 0, 0.5)';
  context.lineWidth = 1 / ratio;
  roundRect(context, left, BADGE.top, width, BADGE.height, BADGE.height / 2, true, true);

  context.fillStyle = '#f4f6f9';
  context.font = `${BADGE.fontSize}px sans-serif`;
  context.textAlign = 'center';
  context.fillText(count < 100 ? `${count}` : '99+', center, BADGE.baseline, BADGE.textWidth);
}

/** A ring that is drawn as far as the percentage says, in steps of five. */
function dataURIForLoadedPercent(percent: number): string {
  const shown = Math.floor(percent / RING_STEP) * RING_STEP;
  const key = `${shown}%`;
  let ring = ringsByPercent.get(key);
  if (!ring) {
    ring = drawnRing(shown / 100);
    ringsByPercent.set(key, ring);
  }
  return ring;
}

function drawnRing(share: number): string {
  const ratio = devicePixelRatio;
  const context = resized(ringSurface, RING_SIZE * ratio, RING_SIZE * ratio);
  const center = (RING_SIZE / 2) * ratio;
  context.strokeStyle = '#AAA';
  context.lineWidth = RING_WIDTH * ratio;
  context.beginPath();
  const end = TOP_OF_CIRCLE + share * 2 * Math.PI;
  context.arc(center, center, center - context.lineWidth, TOP_OF_CIRCLE, end);
  context.stroke();
  return ringSurface.toDataURL('image/png');
}

function canvasWithSystemTrayIconAndText(image: HTMLImageElement, text: string): HTMLCanvasElement {
  const { naturalWidth: width, naturalHeight: height } = image;
  const textWidth = text ? measureTextInCanvas(text, TRAY_FONT) + 2 : 0;
  const context = resized(traySurface, width + textWidth, height);
  context.drawImage(image, 0, 0);
  context.font = TRAY_FONT;
  context.fillStyle = 'black';
  context.textAlign = 'start';
  context.textBaseline = 'middle';
  context.fillText(text, width, height / 2);
  return traySurface;
}

/** In whole pixels. `font` is written as in a style sheet. */
function measureTextInCanvas(text: string, font: string): number {
  const context = document.createElement('canvas').getContext('2d')!;
  context.font = font;
  return Math.ceil(context.measureText(text).width);
}

function roundRect(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
  radius = 5,
  fill = false,
  stroke = true,
): void {
  const right = x + width;
  const bottom = y + height;
  context.beginPath();
  context.moveTo(x + radius, y);
  context.lineTo(right - radius, y);
  context.quadraticCurveTo(right, y, right, y + radius);
  context.lineTo(right, bottom - radius);
  context.quadraticCurveTo(right, bottom, right - radius, bottom);
  context.lineTo(x + radius, bottom);
  context.quadraticCurveTo(x, bottom, x, bottom - radius);
  context.lineTo(x, y + radius);
  context.quadraticCurveTo(x, y, x + radius, y);
  context.closePath();
  if (stroke) context.stroke();
  if (fill) context.fill();
}

/** Resizing also clears a surface and undoes all settings of its context. */
function resized(
  surface: HTMLCanvasElement,
  width: number,
  height: number,
): CanvasRenderingContext2D {
  surface.width = width;
  surface.height = height;
  return surface.getContext('2d')!;
}

/** The browser takes a drag picture only from the page itself, so it lies just outside the window. */
function attachedSurface(): HTMLCanvasElement {
  const surface = document.createElement('canvas');
  Object.assign(surface.style, { position: 'absolute', top: '0', right: '100%', zIndex: '0' });
  document.body.append(surface);
  return surface;
}

function loadedPicture(dataURI: string): HTMLImageElement {
  const picture = new Image();
  picture.src = dataURI;
  return picture;
}

export const CanvasUtils = {
  canvasForDragging,
  dataURIForLoadedPercent,
  canvasWithSystemTrayIconAndText,
  measureTextInCanvas,
  roundRect,
};
