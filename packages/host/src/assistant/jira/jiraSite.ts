/*
 * Talks to the REST interface of the user's Jira site and turns its answers into short texts and
 * plain records. Each method of openJira goes through request, which loads the stored account,
 * sends one call within a time limit and turns failures into sentences that a user can act on.
 * Keys are put into paths as they are, so callers must pass them through issueKey first. To move
 * an issue, take an id from steps and hand it to move.
 */
import { type Fields, fieldsOf, textOf } from '@brenvik/shared-types';
import { loadSecrets } from '@brenvik/state';

const MOST_MS = 15_000;
const MOST_CHARS = 5_000_000;
const MOST_ISSUES = 50;
const SETTINGS = 'Settings › Integrations';

interface JiraIssue {
  /** "SHOP-12" */
  readonly key: string;
  readonly summary: string;
  readonly status: string;
  readonly priority: string;
  readonly due: string;
}

/** The address of the user's site. On the loopback interface nobody listens in, so there it can be plain. */
function siteAddress(given: string): string {
  const text = given.trim();
  const address = /^[a-z]+:\/\//i.test(text) ? text : `https://${text}`;
  if (!URL.canParse(address)) throw new Error(`The Jira site in ${SETTINGS} is not an address.`);
  const url = new URL(address);
  // URL keeps the brackets around an IPv6 host, so the entry in this list needs them too.
  const isHere = ['localhost', '127.0.0.1', '[::1]'].includes(url.hostname);
  if (url.protocol !== 'https:' && !(isHere && url.protocol === 'http:')) {
    throw new Error(`The Jira site in ${SETTINGS} must begin with "https://".`);
  }
  // The origin drops path, query and any name or password in the address. A copied link to a board
  // thus still gives the root to which request adds its own path.
  return url.origin;
}

/** What is stored is read at each use: the user may have changed or removed it. */
function accountOf(stateDir: string) {
  const { jiraSite = '', jiraEmail = '', jiraApiToken = '' } = loadSecrets(stateDir);
  // Blank counts as missing. Nothing stored gives undefined, which request reports as not
  // connected, while a site that is filled in but unusable throws from siteAddress with its own
  // reason.
  if (![jiraSite, jiraEmail, jiraApiToken].every((text) => text.trim())) return undefined;
  const token = Buffer.from(`${jiraEmail.trim()}:${jiraApiToken.trim()}`).toString('base64');
  return { site: siteAddress(jiraSite), authorization: `Basic ${token}` };
}

/**
 * Statuses with a known remedy get a fixed sentence; for others the reasons that Jira gives are
 * joined. With no errorMessages and errors of { comment: "Too long" } the result is "Too long";
 * with neither, a 500 gives "Jira answered with 500."
 */
function faultOf(status: number, body: Fields): string {
  if (status >= 300 && status < 400) {
    return `The Jira site leads to another address. Write the one that the browser shows into ${SETTINGS}.`;
  }
  if (status === 401)
    return `Jira refused the sign-in. Check the e-mail and the token in ${SETTINGS}.`;
  if (status === 403) return 'Your Jira account may not do this.';
  if (status === 404) return 'Jira does not know this issue, or your account may not see it.';
  if (status === 429) return 'Jira has had too many requests. Try again in a minute.';
  const told = Array.isArray(body.errorMessages) ? body.errorMessages : [];
  const reasons = [...told, ...Object.values(fieldsOf(body.errors))].map(String).join(' ');
  return reasons.slice(0, 300) || `Jira answered with ${status}.`;
}

async function request(
  stateDir: string,
  path: string,
  signal: AbortSignal,
  body?: object,
): Promise<Fields> {
  // This stands before the try, so that a bad setting keeps its own message and is not reported as
  // a site that cannot be reached.
  const account = accountOf(stateDir);
  if (!account) throw new Error(`Jira is not connected. The user can connect it in ${SETTINGS}.`);
  const { site, authorization } = account;
  let response: Response;
  let text: string;
  try {
    // The body decides the method: with one it is a POST, without one a GET. Redirects are not
    // followed, so a 3xx comes back as a response and gets its sentence from faultOf.
    response = await fetch(`${site}/rest/api/3/${path}`, {
      method: body ? 'POST' : 'GET',
      headers: {
        ...{ authorization, accept: 'application/json' },
        ...(body && { 'content-type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
      // The token is for this site alone.
      redirect: 'manual',
      signal: AbortSignal.any([signal, AbortSignal.timeout(MOST_MS)]),
    });
    text = (await response.text()).slice(0, MOST_CHARS);
  } catch {
    // A stop by the caller and the time limit both end up here. Just the caller's signal is asked,
    // so a timeout is told as a site that cannot be reached.
    if (signal.aborted) throw new Error('Stopped.');
    throw new Error(`Jira cannot be reached at ${site}.`);
  }
  let answer: Fields = {};
  try {
    // A successful change may come back with no body at all. It is read as an empty object, not as
    // broken JSON.
    answer = fieldsOf(JSON.parse(text || '{}'));
  } catch {
    // An error page of a proxy is told by its status.
    if (response.ok) throw new Error(`What answers at ${site} is not Jira.`);
  }
  if (!response.ok) throw new Error(faultOf(response.status, answer));
  return answer;
}

/**
 * Both ends are anchored and neither slash, question mark nor dot can pass, so a key cannot lead
 * to another path. " shop-12 " becomes "SHOP-12", while "SHOP-12/comment" is refused.
 */
const KEY = /^[A-Z][A-Z0-9_]{0,30}-\d{1,10}$/;
/** It becomes a part of an address. */
export function issueKey(given: unknown): string {
  const key = typeof given === 'string' ? given.trim().toUpperCase() : '';
  if (KEY.test(key)) return key;
  throw new Error('The key of an issue looks like "SHOP-12".');
}

const nameOf = (value: unknown) => textOf(fieldsOf(value).name) ?? '';
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(fieldsOf) : []);

function issueOf({ key, fields }: Fields): JiraIssue {
  const { summary, status, priority, duedate } = fieldsOf(fields);
  return {
    ...{ key: textOf(key) ?? '', summary: textOf(summary) ?? '', status: nameOf(status) },
    ...{ priority: nameOf(priority), due: textOf(duedate) ?? '' },
  };
}

/** Texts of Jira are documents of nested parts. */
function wordsIn(part: unknown): string {
  // Goes down through the parts and joins their texts in order. Only the block kinds listed below
  // end a line, so a paragraph of "Beans " and "wither" gives "Beans wither" and one line break,
  // not two lines.
  const { type, text, content } = fieldsOf(part);
  const words = (textOf(text) ?? '') + listOf(content).map(wordsIn).join('');
  return ['paragraph', 'heading', 'listItem', 'codeBlock'].includes(String(type))
    ? `${words}\n`
    : words;
}
/**
 * Builds the nested form that Jira wants for a comment. Blank lines part paragraphs and single
 * breaks stay as hardBreak: "a\nb\n\nc" gives one paragraph of a, break, b and another of c. An
 * empty line yields no text node, as the format does not allow an empty one.
 */
function documentOf(text: string): object {
  const paragraphs = text.split(/\n{2,}/).map((paragraph) => ({
    type: 'paragraph',
    content: paragraph
      .split('\n')
      .flatMap((line, index) => [
        ...(index > 0 ? [{ type: 'hardBreak' }] : []),
        ...(line ? [{ type: 'text', text: line }] : []),
      ]),
  }));
  return { type: 'doc', version: 1, content: paragraphs };
}

/** The user's issues, read and changed with their own account. */
export function openJira(stateDir: string) {
  const ask = (path: string, signal: AbortSignal, body?: object) =>
    request(stateDir, path, signal, body);

  return {
    /** Whether the user has filled in all that is needed. */
    isConnected(): boolean {
      // Looks at the same three values as accountOf but does not check the address. A mistyped
      // site therefore counts as connected, and the first request tells what is wrong with it.
      const { jiraSite, jiraEmail, jiraApiToken } = loadSecrets(stateDir);
      return [jiraSite, jiraEmail, jiraApiToken].every((text) => text?.trim());
    },
    async assigned(signal: AbortSignal): Promise<readonly JiraIssue[]> {
      // The site does the filtering and sorting, earliest due date first. With more than
      // MOST_ISSUES open, the ones at the end of that order are left out.
      const query = new URLSearchParams({
        jql: 'assignee = currentUser() AND statusCategory != Done ORDER BY duedate ASC, priority DESC, updated DESC',
        fields: 'summary,status,priority,duedate',
        maxResults: String(MOST_ISSUES),
      });
      const { issues } = await ask(`search/jql?${query}`, signal);
      return listOf(issues).map(issueOf);
    },
    async read(key: string, signal: AbortSignal): Promise<string> {
      const path = `issue/${key}?fields=summary,status,priority,duedate,description,comment`;
      const issue = await ask(path, signal);
      const { description, comment } = fieldsOf(issue.fields);
      // Keeps the last ten of the comments that came with the issue, in the order in which they
      // came.
      const comments = listOf(fieldsOf(comment).comments)
        .slice(-10)
        .map(({ author, body }) => `${fieldsOf(author).displayName}: ${wordsIn(body).trim()}`);
      return [describeIssue(issueOf(issue)), wordsIn(description).trim(), ...comments]
        .filter(Boolean)
        .join('\n\n');
    },
    /** The states into which the issue can go now, with the ids of the steps there. */
    async steps(key: string, signal: AbortSignal): Promise<readonly { id: string; to: string }[]> {
      const { transitions } = await ask(`issue/${key}/transitions`, signal);
      // The id belongs to the step, not to the state it leads to. If the target has no name, the
      // name of the step stands in for it.
      return listOf(transitions).map(({ id, to, name }) => ({
        id: String(id),
        to: nameOf(to) || String(name),
      }));
    },
    async comment(key: string, text: string, signal: AbortSignal): Promise<void> {
      await ask(`issue/${key}/comment`, signal, { body: documentOf(text) });
    },
    // Which steps exist depends on the present state of the issue, so stepId should come from a
    // fresh call of steps.
    async move(key: string, stepId: string, signal: AbortSignal): Promise<void> {
      await ask(`issue/${key}/transitions`, signal, { transition: { id: stepId } });
    },
  };
}
export type Jira = ReturnType<typeof openJira>;

/**
 * Empty parts drop out with their commas: with no priority and no due date it reads "SHOP-12 Beans
 * wither (To Do)".
 */
export const describeIssue = ({ key, summary, status, priority, due }: JiraIssue) =>
  `${key} ${summary} (${[status, priority, due && `due ${due}`].filter(Boolean).join(', ')})`;
