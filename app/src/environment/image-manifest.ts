import type { ImageManifest } from '../flux/models/utils/image-names';

/** The build lists everything here that it finds in `app/static/images`. */
export const imageManifest: ImageManifest = {};
