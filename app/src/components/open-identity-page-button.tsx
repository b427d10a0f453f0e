import { useState } from 'react';
import { IdentityStore } from '../flux/stores/identity-store';
import { shellBridge } from '../platform/shell-bridge';
import { RetinaImg } from './retina-img';

interface OpenIdentityPageButtonProps {
  /** On the hosted service's web site. Begins with a slash. */
  readonly path: string;
  readonly label: string;
  /** Where in the program the person was, for the service. */
  readonly source: string;
  readonly campaign: string;
  /** The name of a picture. */
  readonly img?: string;
  readonly isCTA?: boolean;
}

/** Opens a page of the hosted service in the person's browser. */
export function OpenIdentityPageButton(props: OpenIdentityPageButtonProps) {
  const { path, label, source, campaign, img, isCTA = false } = props;
  const [isLoading, setLoading] = useState(false);
  const open = async () => {
    setLoading(true);
    try {
      const options = { source, campaign, content: label };
      const address = await IdentityStore.fetchSingleSignOnURL(path, options);
      if (/^https?:\/\/./i.test(address)) await shellBridge.openExternal(address);
    } catch (error) {
      AppEnv.reportError(error);
    } finally {
      setLoading(false);
    }
  };
  const { ContentIsMask, ContentPreserve } = RetinaImg.Mode;
  return (
    <button
      type="button"
      className={isCTA ? 'btn btn-emphasis' : 'btn'}
      disabled={isLoading}
      onClick={() => void open()}
    >
      {isLoading && <RetinaImg name="sending-spinner.gif" style={{ width: 15, height: 15 }} />}
      {!isLoading && img && <RetinaImg name={img} mode={isCTA ? ContentIsMask : ContentPreserve} />}
      {isLoading ? `${label}…` : label}
    </button>
  );
}
OpenIdentityPageButton.displayName = 'OpenIdentityPageButton';
