import { useEffect, useState } from 'react';
import { ask } from './ask';
import { bridge } from './bridge';

/** A picture that lies on the host's disk, as an address for `<img>`. Nothing until it is read, or when it cannot be. */
export function useFilePicture(path: string | undefined): string | undefined {
  const [loaded, setLoaded] = useState<{ path: string; dataUrl: string }>();

  useEffect(() => {
    if (path === undefined) return;
    const visit = new AbortController();
    void ask(bridge.fs?.readFileAsDataUrl(path), 'Could not read the picture.').then((answer) => {
      if (!visit.signal.aborted && answer.success) setLoaded({ path, dataUrl: answer.dataUrl });
    });
    return () => visit.abort();
  }, [path]);

  return loaded?.path === path ? loaded?.dataUrl : undefined;
}
