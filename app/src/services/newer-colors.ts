/** By lightness, chroma and hue, as newer design tools write colours. */
const NEWER =
  /oklch\(\s*([\d.]{1,9})(%?)\s+([\d.]{1,9})(%?)\s+([\d.]{1,9})(?:deg)?\s*(?:\/\s*([\d.]{1,9})(%?)\s*)?\)/gi;

/** The same style with such colours in red, green and blue, by which it is told whether a text can be read. */
export const withUsualColors = (css: string) =>
  css.replace(
    NEWER,
    (_, light: string, isShare: string, chroma: string, isPart: string, hue: string, ...rest) => {
      const [alpha = '1', isPercent] = rest as (string | undefined)[];
      const color = inRedGreenBlue(
        Number(light) / (isShare ? 100 : 1),
        Number(chroma) * (isPart ? 0.004 : 1),
        (Number(hue) * Math.PI) / 180,
      );
      return `rgba(${color.join(', ')}, ${Number(alpha) / (isPercent ? 100 : 1)})`;
    },
  );

function inRedGreenBlue(light: number, chroma: number, hue: number): number[] {
  const a = chroma * Math.cos(hue);
  const b = chroma * Math.sin(hue);
  const long = (light + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const middle = (light - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const short = (light - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    4.0767416621 * long - 3.3077115913 * middle + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * middle - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * middle + 1.707614701 * short,
  ].map(channel => {
    const shown = channel > 0.0031308 ? 1.055 * channel ** (1 / 2.4) - 0.055 : 12.92 * channel;
    return Math.round(255 * Math.min(1, Math.max(0, shown)));
  });
}
