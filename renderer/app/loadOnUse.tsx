import {
  type ComponentType,
  type FunctionComponent,
  type ReactNode,
  useEffect,
  useState,
} from 'react';
import { Loading } from './controls/Loading';

const START_MS = 2000;

/** After the first picture of the window, when it has nothing else to do. */
function whenQuiet(act: () => void): void {
  if (typeof requestIdleCallback === 'function')
    setTimeout(() => requestIdleCallback(act), START_MS);
}

/**
 * A component that is fetched when it is first shown, or `ahead` of that: what a key opens and the user types into must
 * be there at once, or the next keys go elsewhere. With React's `lazy`, whatever comes after a waiting text comes
 * 300 ms after it at the earliest, however fast it was there.
 */
export function loadOnUse<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  waiting: ReactNode = <Loading>Loading…</Loading>,
  { ahead = false } = {},
): FunctionComponent<Props> {
  let loaded: ComponentType<Props> | undefined;
  let loading: Promise<ComponentType<Props>> | undefined;
  const begin = () => {
    loading ??= load().then((component) => {
      loaded = component;
      return component;
    });
    return loading;
  };
  // The first use tells what is wrong, and tries again.
  if (ahead) whenQuiet(() => begin().catch(() => (loading = undefined)));

  return (props) => {
    const [Loaded, setLoaded] = useState(() => loaded);
    const [problem, setProblem] = useState<{ readonly error: unknown }>();
    useEffect(() => {
      if (Loaded) return;
      const visit = new AbortController();
      begin().then(
        (component) => {
          if (!visit.signal.aborted) setLoaded(() => component);
        },
        (error) => {
          // The next one that is shown tries again.
          loading = undefined;
          if (!visit.signal.aborted) setProblem({ error });
        },
      );
      return () => visit.abort();
    }, [Loaded]);
    // For the boundary around it.
    if (problem) throw problem.error;
    return Loaded ? <Loaded {...props} /> : waiting;
  };
}
