const FREQUENCY = 360;
const FRICTION = 440;
const OMEGA = Math.max(1, FREQUENCY / 20);
const DAMPING = 20 ** (FRICTION / 100);

/** How much of its way a spring has covered at this share of its time. It overshoots at first. */
export function springProgress(time: number): number {
  return 1 - (DAMPING / 10) ** -time * (1 - time) * Math.cos(OMEGA * time);
}
