/*
 * Lets the person pick how the tray icon shows unread mail, each choice with a picture of its
 * icon. TrayImages gives the path of an icon file, TrayPreview rewrites it for the img element and
 * picks a ground for it, and SettingChoices puts the result before the label and stores the value.
 */
import type { ConfigLike } from 'quenby-component-kit';
import { TrayImages, localized } from 'quenby-exports';
import { SettingsSection } from '../../settings-section';
import { SettingChoices } from './setting-choices';

/** Whether the icon in the system's tray tells of mail. */
export function TrayIconStylePicker({ config }: { readonly config: ConfigLike }) {
  const title = localized('Tray icon for new messages');
  return (
    <SettingsSection title={title}>
      <SettingChoices
        label={title}
        keyPath="core.workspace.trayIconStyle"
        config={config}
        choices={[
          {
            value: 'blue',
            preview: <TrayPreview path={TrayImages.inboxFullUnreadIcon()} />,
            label: localized('Blue icon for new and unread messages'),
            note: localized(
              '(The same blue tray icon is used whether you have new or old unread messages.)',
            ),
          },
          {
            value: 'red',
            preview: <TrayPreview path={TrayImages.inboxFullNewIcon()} />,
            label: localized('Red icon for new and blue icon for unread messages'),
            note: localized(
              '(A red tray icon is displayed for new messages and a blue icon for older unread messages.)',
            ),
          },
          {
            value: 'none',
            preview: <TrayPreview path={TrayImages.inboxFullIcon()} />,
            label: localized('No unread status indication'),
            note: localized(
              '(The tray icon always shows the default appearance regardless of unread messages.)',
            ),
          },
        ]}
      />
    </SettingsSection>
  );
}
TrayIconStylePicker.displayName = 'TrayIconStylePicker';

/** On a ground like that of the tray for which the icon was drawn. */
function TrayPreview({ path }: { readonly path: string }) {
  // Icon paths under this folder are cut down to start at /packages/. With a resourcePath of /app,
  // /app/internal_packages/tray/a.png becomes /packages/tray/a.png; a path from elsewhere stays as
  // it is.
  const packages = `${AppEnv.getLoadSettings().resourcePath}/internal_packages/`;
  // The file name alone decides the ground: a name must end in -dark.png to get the dark one.
  const isForDarkTray = path.endsWith('-dark.png');
  return (
    <span className={isForDarkTray ? 'tray-preview dark' : 'tray-preview'}>
      <img src={path.replace(packages, '/packages/')} width={16} height={16} alt="" />
    </span>
  );
}
