import { basename } from '../../app/format';

/** A path that is cut in its folder, and never in the name of the file. */
export function FilePath({ path }: { path: string }) {
  const name = basename(path);
  return (
    <span className="file-path">
      <span>{path.slice(0, path.length - name.length)}</span>
      <span>{name}</span>
    </span>
  );
}
