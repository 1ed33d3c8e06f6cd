import {
  type ComponentType,
  type FunctionComponent,
  type ReactNode,
  useEffect,
  useState,
} from 'react';
import { Loading } from './controls/Loading';

/**
 * A component that is fetched when it is first shown. With React's `lazy`, whatever comes after a waiting text comes
 * 300 ms after it at the earliest, however fast it was there.
 */
export function loadOnUse<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  waiting: ReactNode = <Loading>Loading…</Loading>,
): FunctionComponent<Props> {
  let loaded: ComponentType<Props> | undefined;
  let loading: Promise<ComponentType<Props>> | undefined;

  return (props) => {
    const [Loaded, setLoaded] = useState(() => loaded);
    const [problem, setProblem] = useState<{ readonly error: unknown }>();
    useEffect(() => {
      if (Loaded) return;
      const visit = new AbortController();
      loading ??= load();
      loading.then(
        (component) => {
          loaded = component;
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
