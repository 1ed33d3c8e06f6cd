import { createServer } from 'node:http';

interface Issue {
  readonly summary: string;
  readonly status: string;
  readonly comments?: readonly string[];
}
const STATES = ['To Do', 'In Progress', 'Done'];
const TOKEN = `Basic ${Buffer.from('ada@example.com:made-up').toString('base64')}`;

/** A small Jira site on this computer, with one account. */
export async function startJiraSite(given: Readonly<Record<string, Issue>>) {
  const issues = new Map(Object.entries(given));
  const told = ([key, { summary, status, comments = [] }]: readonly [string, Issue]) => ({
    key,
    fields: {
      ...{ summary, status: { name: status }, priority: { name: 'High' }, duedate: '2027-01-04' },
      comment: {
        comments: comments.map((text) => ({
          author: { displayName: 'Ben' },
          body: {
            type: 'doc',
            content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
          },
        })),
      },
    },
  });

  const server = createServer(async (request, response) => {
    const { pathname } = new URL(request.url ?? '', 'http://localhost');
    let raw = '';
    for await (const part of request) raw += part;
    const answer = (status: number, body?: object) =>
      response.writeHead(status).end(body && JSON.stringify(body));
    if (request.headers.authorization !== TOKEN) return answer(401);
    if (pathname.endsWith('/search/jql')) {
      const open = [...issues].filter(([, { status }]) => status !== 'Done');
      return answer(200, { issues: open.map(told) });
    }
    const [, key = '', part] = /\/issue\/([^/]+)(?:\/(\w+))?$/.exec(pathname) ?? [];
    const issue = issues.get(key);
    if (!issue) return answer(404, { errorMessages: ['Issue does not exist'] });
    if (!part) return answer(200, told([key, issue]));
    if (request.method === 'GET') {
      const transitions = STATES.map((name, id) => ({ id: String(id), to: { name } }));
      return answer(200, { transitions });
    }
    const { body, transition } = JSON.parse(raw);
    if (part === 'transitions') {
      issues.set(key, { ...issue, status: STATES[Number(transition.id)] ?? '' });
      return answer(204);
    }
    const text = body.content[0].content[0].text;
    issues.set(key, { ...issue, comments: [...(issue.comments ?? []), text] });
    return answer(201, {});
  });
  await new Promise<void>((done) => {
    server.listen(0, '127.0.0.1', done);
  });
  const { port } = server.address() as { port: number };
  return {
    url: `http://127.0.0.1:${port}`,
    issue: (key: string) => issues.get(key),
    close: () => void server.close(),
  };
}
