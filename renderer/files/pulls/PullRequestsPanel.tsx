/*
 * Finds out whether the project has a provider, then shows one of several views: connecting, the
 * list, a new pull request or a single one. Two effects feed it, and the second waits for the
 * first: no list is read until a provider is known. Both do nothing while the panel is inactive.
 * The views below report back through callbacks that set the view, and returning to the list reads
 * it again.
 */
import type { PullRequest } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Empty } from '../../app/controls/Empty';
import { IconButton } from '../../app/controls/IconButton';
import { List } from '../../app/controls/List';
import { Loading } from '../../app/controls/Loading';
import { Row } from '../../app/controls/Row';
import { Segmented } from '../../app/controls/Segmented';
import type { PanelPageProps } from '../../app/features/feature';
import { ConnectProvider } from './ConnectProvider';
import { NewPullRequest } from './NewPullRequest';
import { PullRequestDetail } from './PullRequestDetail';
import { PullRequestState } from './PullRequestState';
import { prAge } from './pullRequests';
import './PullRequests.css';

/**
 * The number exists on the detail view alone, so that view can't be set without saying which pull
 * request it is for.
 */
type View =
  { readonly kind: 'list' | 'new' } | { readonly kind: 'detail'; readonly number: number };
type Filter = 'open' | 'closed' | 'all';

const FAILED = 'Could not load pull requests.';

/** The pull requests of the project, on GitHub or GitLab. */
export function PullRequestsPanel({ cwd, active, onOpenUrl }: PanelPageProps) {
  // Undefined is "not known yet", false is "asked, and there is none". The first shows the loading
  // line, the second the way to connect.
  const [hasProvider, setHasProvider] = useState<boolean>();
  const [view, setView] = useState<View>({ kind: 'list' });
  const [filter, setFilter] = useState<Filter>('open');
  // Stays undefined until the first answer. A change of filter does not clear it, so the old rows
  // stay until the new ones arrive.
  const [pulls, setPulls] = useState<readonly PullRequest[]>();
  const [error, setError] = useState<string>();
  const [reads, setReads] = useState(0);

  // Once the answer is in, this turns false and the question is not repeated. Setting the provider
  // back to undefined turns it true again.
  const isUnknown = active && hasProvider === undefined;
  useEffect(() => {
    if (!isUnknown) return;
    const visit = new AbortController();
    // Without a source control part in the bridge the answer is null, the same as no provider.
    const found = bridge.scm?.getActiveProvider(cwd) ?? Promise.resolve(null);
    void found
      .catch(() => null) // nobody who can be asked is nobody
      .then((provider) => {
        if (!visit.signal.aborted) setHasProvider(provider != null);
      });
    return () => visit.abort();
  }, [cwd, isUnknown]);

  // Part of the effect's dependencies: it goes false when a pull request is opened and true on
  // return, which reads the list anew and so picks up a merge or close.
  const isListShown = active && hasProvider === true && view.kind === 'list';
  // biome-ignore lint/correctness/useExhaustiveDependencies: "Refresh" reads once more
  useEffect(() => {
    if (!isListShown) return;
    const visit = new AbortController();
    void ask(bridge.scm?.listPRs(cwd, filter), FAILED).then((answer) => {
      if (visit.signal.aborted) return;
      setError(answer.success ? undefined : answer.error || FAILED);
      // A failed read empties the list too, so rows of another filter don't stand under the error.
      setPulls(answer.success ? answer.prs : []);
    });
    return () => visit.abort();
  }, [cwd, filter, isListShown, reads]);

  // The early returns begin here, after the hooks, which React needs in the same order on each
  // render.
  if (hasProvider === undefined)
    return <Loading>Looking for this project's pull requests…</Loading>;
  // Connecting doesn't set true directly; it makes the first effect ask again.
  if (!hasProvider) return <ConnectProvider onConnected={() => setHasProvider(undefined)} />;
  const showList = () => setView({ kind: 'list' });
  if (view.kind === 'detail')
    return (
      <PullRequestDetail
        key={view.number}
        {...{ cwd, onOpenUrl }}
        number={view.number}
        onBack={showList}
      />
    );
  if (view.kind === 'new')
    return (
      <NewPullRequest
        cwd={cwd}
        onBack={showList}
        onCreated={(number) =>
          typeof number === 'number' ? setView({ kind: 'detail', number }) : showList()
        }
      />
    );

  function content() {
    if (!pulls) return <Loading>Loading…</Loading>;
    // An empty list after a failure shows nothing here, as "No open pull requests." would be a
    // false claim beside the error.
    if (pulls.length === 0)
      return (
        !error && <Empty>{filter === 'open' ? 'No open pull requests.' : 'Nothing here.'}</Empty>
      );
    return (
      <List
        label="Pull requests"
        items={pulls}
        keyOf={({ number }) => String(number)}
        row={(pull) => (
          <Row
            title={`#${pull.number} ${pull.title}`}
            tip={pull.title}
            second={`${pull.author?.login ?? ''} · ${pull.headRefName} → ${pull.baseRefName} · ${prAge(pull.updatedAt)}`}
            end={<PullRequestState pull={pull} />}
            onClick={() => setView({ kind: 'detail', number: pull.number })}
          />
        )}
      />
    );
  }
  return (
    <div className="pulls">
      <div className="pulls-bar">
        <Segmented
          tabs
          label="Which pull requests to show"
          options={[
            { value: 'open', label: 'Open' },
            { value: 'closed', label: 'Closed' },
            { value: 'all', label: 'All' },
          ]}
          value={filter}
          onChange={setFilter}
        />
        <span className="pulls-gap" />
        <Button small icon="plus" onClick={() => setView({ kind: 'new' })}>
          New
        </Button>
        <IconButton icon="refresh" label="Refresh" small onClick={() => setReads(reads + 1)} />
      </div>
      {error && (
        <p className="pulls-fault tone" role="alert" data-tone="danger">
          {error}
        </p>
      )}
      {content()}
    </div>
  );
}
