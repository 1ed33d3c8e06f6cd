/*
 * Lists what came with a message: attached images as pictures, and referenced files as chips with
 * their names. Both lists draw nothing when they are empty or absent, so a caller need not check
 * first.
 */
import type { ChatAttachment } from '@brenvik/shared-types';
import { Chip } from '../../app/controls/Chip';
import { Icon } from '../../app/controls/Icon';
import { counted } from '../../app/format';
import { useFilePicture } from '../../app/useFilePicture';

export const MessageImages = ({ attachments = [] }: { attachments?: readonly ChatAttachment[] }) =>
  attachments.length > 0 && (
    <ul className="message-images" aria-label={counted(attachments.length, 'attached image')}>
      {attachments.map((attachment) => (
        <li key={attachment.id}>
          <MessageImage attachment={attachment} />
        </li>
      ))}
    </ul>
  );

/**
 * As long as the hook gives no picture for the path, a placeholder stands in, and its label still
 * tells a screen reader the name.
 */
function MessageImage({ attachment: { name, path } }: { attachment: ChatAttachment }) {
  const picture = useFilePicture(path);
  if (picture) return <img src={picture} alt={name} title={name} />;
  return (
    <span className="message-image-missing" role="img" aria-label={`${name} preview unavailable`}>
      Image
    </span>
  );
}

/**
 * The path is also the key, so the list relies on each path being there once. The chip shows the
 * part after the last slash: 'src/app/a.ts' gives 'a.ts', and the title keeps the whole path.
 */
export const ReferencedFiles = ({ paths = [] }: { paths?: readonly string[] }) =>
  paths.length > 0 && (
    <ul className="message-files" aria-label={counted(paths.length, 'referenced file')}>
      {paths.map((path) => (
        <li key={path} title={path}>
          <Chip>
            <Icon name="file" />
            {path.split('/').at(-1)}
          </Chip>
        </li>
      ))}
    </ul>
  );
