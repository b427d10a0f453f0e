import { pressable } from 'quenby-component-kit';
import { Platform, RegExpUtils, localized } from 'quenby-exports';

interface FormErrorMessageProps {
  readonly message: string | null;
  /** For whoever wants to know more. */
  readonly log: string;
  /** The text for when all is well. */
  readonly empty: string;
}

/** The line in which a form says what is wrong. */
export function FormErrorMessage({ message, log, empty }: FormErrorMessageProps) {
  if (!message) return <p className="message">{empty}</p>;
  return (
    <p className="message error" role="alert">
      <WithLink text={message} />
      {log && (
        <>
          {' '}
          <a {...pressable(() => void showLog(log))}>{localized('View Log')}</a>
        </>
      )}
    </p>
  );
}

function WithLink({ text }: { readonly text: string }) {
  const address = RegExpUtils.urlRegex().exec(text);
  if (!address) return text;
  const [link] = address;
  return (
    <>
      {text.slice(0, address.index)}
      <a href={link}>{link}</a>
      {text.slice(address.index + link.length)}
    </>
  );
}

async function showLog(log: string) {
  const { filesBridge, shellBridge } = Platform;
  let path: string;
  try {
    path = `${await filesBridge.temporaryFolder()}/${crypto.randomUUID()}.log`;
    await filesBridge.write(path, log);
  } catch (error) {
    console.error('The log could not be written', error);
    return;
  }
  await shellBridge.openPath(path);
}
