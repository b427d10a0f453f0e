import type { ComponentType } from 'react';

type Button = ComponentType<any> & { readonly displayName?: string };

/** One component of several buttons that belong together, each of which gets all its properties. */
export function CreateButtonGroup(
  name: string,
  buttons: readonly Button[],
  { order = 0 }: { readonly order?: number },
): Button {
  const ButtonGroup = (props: object) => (
    <div className="button-group" style={{ order }}>
      {buttons.map(Button => (
        <Button key={Button.displayName} {...props} />
      ))}
    </div>
  );
  return Object.assign(ButtonGroup, { displayName: name });
}
