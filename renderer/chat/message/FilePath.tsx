import { basename } from '../../app/format';
import './FilePath.css';

/** A path that is cut in its folder, and never in the name of the file. */
export function FilePath({ path }: { path: string }) {
  const name = basename(path);
  return (
    <span className="file-path">
      {/* Its parts would be read out as two words. */}
      <span className="spoken">{path}</span>
      <span aria-hidden>{path.slice(0, path.length - name.length)}</span>
      <span aria-hidden>{name}</span>
    </span>
  );
}
