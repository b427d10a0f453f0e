import { addFileToDrag } from '../../platform/dragged-file';

const MEDIA_TYPE = /^[\w!#$&^.+-]+\/[\w!#$&^.+-]+$/;

/**
 * Lets a drag bring an attachment to drafts of our own, which take it from where it lies, and to other programs.
 *
 * @param contentType as the sender names it, who could have written the path of another file into it
 */
export function dragAttachment(data: DataTransfer, path: string, contentType?: string | null) {
  const type =
    contentType && MEDIA_TYPE.test(contentType) ? contentType : 'application/octet-stream';
  // A file manager that may move files would take ours away.
  data.effectAllowed = 'copy';
  data.setData('text/quenby-file-url', `${type}:${path.split('/').pop()}:file://${path}`);
  addFileToDrag(path, data);
}
