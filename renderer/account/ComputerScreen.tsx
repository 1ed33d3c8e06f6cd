/*
 * Shows the list of computers while the connection is in the state 'choosing', and otherwise a
 * line that tells which computer it is connecting to. The screen keeps no state of its own: clicks
 * go to the control of the web connection, and a new `connection` from outside changes the view.
 * The sign-out stands below both views.
 */
import type { WebConnection } from '@brenvik/shared-types';
import { Button } from '../app/controls/Button';
import { Dot } from '../app/controls/Dot';
import { Row } from '../app/controls/Row';
import { Spinner } from '../app/controls/Spinner';
import { webConnectionControl } from '../app/webConnection';
import { useAuthContext } from './AuthProvider';
import { signInProblem } from './signInProblem';
import { WelcomeScreen } from './WelcomeScreen';

/** What the user reads while their computer is away. */
export const OFFLINE_HELP =
  'Check that it is awake and online, and that remote access is switched on there, in Brenvik’s settings under Hosts.';

/** In front of the web client until a computer is connected. */
export function ComputerScreen({ connection }: { connection: WebConnection }) {
  const { logout } = useAuthContext();
  return (
    <WelcomeScreen label="Your computers">
      {connection.state.kind === 'choosing' ? (
        <Choice {...connection.state} />
      ) : (
        <Connecting connection={connection} />
      )}
      <Button kind="quiet" onClick={() => void logout()}>
        Sign out
      </Button>
    </WelcomeScreen>
  );
}

/**
 * Picks the one member of the state union that `Choice` can show, so its fields can be spread as
 * props once the kind is checked.
 */
type Choosing = Extract<WebConnection['state'], { kind: 'choosing' }>;

function Choice({ computers, problem }: Choosing) {
  // A problem comes first: while there is one, it hides even a list that is already known.
  if (problem)
    return (
      <p role="status">
        {signInProblem(problem)} <span className="soft">This page tries again by itself.</span>
      </p>
    );
  // A missing list is not an empty one. Without a list the search is still running, while `[]`
  // goes on to the advice on adding a first computer.
  if (!computers)
    return (
      <p role="status" className="sign-in-line">
        <Spinner />
        Looking for your computers…
      </p>
    );
  // A computer counts as online when it has a `code`, and the rows below use the same test for
  // their dot, text and click. One such computer among three is enough for the question. With
  // three and no code, the offline help appears.
  const isOnline = computers.some(({ code }) => code);
  return (
    <>
      <p role="status">
        {isOnline
          ? 'Where do you want to work?'
          : computers.length > 0
            ? `None of your computers is online. ${OFFLINE_HELP}`
            : 'You have no computers here yet. Open Brenvik on one, sign in with this account, and switch on remote access in its settings, under Hosts.'}
      </p>
      <div className="computers">
        {computers.map((computer) => (
          <Row
            key={computer.hostId}
            lead={<Dot tone={computer.code ? 'success' : undefined} />}
            title={computer.name}
            end={computer.code ? 'Online' : 'Offline'}
            disabled={!computer.code}
            onClick={() => webConnectionControl()?.goTo(computer)}
          />
        ))}
      </div>
      {!isOnline && <p className="soft">This page connects as soon as one is there.</p>}
    </>
  );
}

function Connecting({ connection: { state, computer } }: { connection: WebConnection }) {
  const name = computer?.name ?? 'your computer';
  // Being offline wins over the problem, so a waiting connection shows one explanation and not
  // both. In a state other than 'waiting' there is only the line with the spinner.
  const isOffline = state.kind === 'waiting' && state.isOffline;
  return (
    <>
      <p role="status" className="sign-in-line">
        <Spinner />
        Connecting to {name}…
      </p>
      {state.kind === 'waiting' && (
        <p className="soft">
          {isOffline ? `It is not online. ${OFFLINE_HELP}` : signInProblem(state.problem)}
        </p>
      )}
      <Button onClick={() => webConnectionControl()?.choose()}>Choose another computer</Button>
    </>
  );
}
