import { useFilePicture } from '../useFilePicture';
import { resolveFileLink } from './links';

interface MarkdownPictureProps {
  source: string;
  text: string;
  title: string | undefined;
  root: string | undefined;
}

/**
 * Only pictures of this computer are shown. To load one from elsewhere would tell its server what the address holds,
 * and a reply can be led to write a secret into it.
 */
export function MarkdownPicture({ source, text, title, root }: MarkdownPictureProps) {
  const path = root === undefined ? undefined : resolveFileLink(source, root);
  const picture = useFilePicture(path);
  if (picture) return <img src={picture} alt={text} title={title} />;
  if (path !== undefined) return text;
  return (
    <a href={source} title={title}>
      {text || source}
    </a>
  );
}
