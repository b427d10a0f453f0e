import { InflatesDraftClientId } from 'quenby-exports';
import { ComposerView } from './composer-view';

/** The composer, for whoever only knows which draft it is about. */
export const ComposerViewForDraftClientId = InflatesDraftClientId(ComposerView);
