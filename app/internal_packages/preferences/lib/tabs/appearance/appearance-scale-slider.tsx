import { RetinaImg, type ConfigLike } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { useEffect, useRef, useState } from 'react';
import { SettingsSection } from '../../settings-section';

const SETTING = 'core.workspace.interfaceZoom';

/** How large everything in the windows is. */
export function AppearanceScaleSlider({ config }: { readonly config: ConfigLike }) {
  const mode = RetinaImg.Mode.ContentIsMask;
  const current: number = config.get(SETTING);
  const [shown, setShown] = useState(current);
  useEffect(() => setShown(current), [current]);

  // With a new scale the slider itself moves away below the pointer, which would pull it to and fro. So
  // it waits until the slider is let go. React knows that event by no name of its own.
  const slider = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const { current: element } = slider;
    const apply = () => void AppEnv.config.set(SETTING, element!.value);
    element!.addEventListener('change', apply);
    return () => element!.removeEventListener('change', apply);
  }, []);

  return (
    <SettingsSection title={localized('Scaling')}>
      <div className="appearance-scale">
        <div className="ruler" aria-hidden>
          <RetinaImg name="appearance-scale-small.png" mode={mode} />
          <RetinaImg name="appearance-scale-big.png" mode={mode} />
        </div>
        <input
          ref={slider}
          type="range"
          aria-label={localized('Interface Scale')}
          min={0.8}
          max={1.4}
          step={0.05}
          value={shown}
          onChange={event => setShown(event.target.valueAsNumber)}
        />
      </div>
      <div className="platform-note">
        {localized(
          'Scaling adjusts the entire UI, including icons, dividers, and text. Messages you send will still have the same font size. Decreasing scale significantly may make dividers and icons too small to click.',
        )}
      </div>
    </SettingsSection>
  );
}
AppearanceScaleSlider.displayName = 'AppearanceScaleSlider';
