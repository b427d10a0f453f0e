/*
 * Turns the hue that a category gives into CSS colours: dark text on a pale ground, or on a
 * stronger one with backgroundColorDark. styles joins text, pale ground and shadow for inline use.
 */
import type { CSSProperties } from 'react';
import type { Category } from '../flux/models/category';
import { isWindows } from '../platform/current-platform';

/** The colours of a label, which come from its name alone. */
const color = (label: Category) => `hsl(${label.hue()}, 50%, 34%)`;
const backgroundColor = (label: Category) => `hsl(${label.hue()}, 62%, 87%)`;
const backgroundColorDark = (label: Category) => `hsl(${label.hue()}, 62%, 57%)`;

function styles(label: Category): CSSProperties {
  // Spreading false adds nothing, so on Windows there is no backgroundImage.
  return {
    color: color(label),
    backgroundColor: backgroundColor(label),
    boxShadow: `inset 0 0 1px hsl(${label.hue()}, 62%, 47%), inset 0 1px 1px rgba(255,255,255,0.5), 0 0.5px 0 rgba(255,255,255,0.5)`,
    ...(!isWindows() && {
      backgroundImage: 'linear-gradient(rgba(255,255,255, 0.4), rgba(255,255,255,0))',
    }),
  };
}

export const LabelColorizer = { color, backgroundColor, backgroundColorDark, styles };
