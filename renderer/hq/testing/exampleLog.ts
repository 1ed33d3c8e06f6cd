/*
 * Builds the log of an invented company, with the roster, grants and run logs that belong to it.
 * Tickets are written down as a final stage and an age; generators work back from these to the
 * events that led there, each with its minutes before now. exampleLog collects them all, sorts
 * them from oldest to newest and only then gives out clock times and seq numbers. Ids and minutes
 * are repeated by hand between tickets, runs, talk, inbox and run logs, so a change in one place
 * has to be carried to the others.
 */
import {
  type HqCompany,
  type OfficeEvent,
  type OfficeEventKind,
  type OfficeEventOf,
  type RunLogLine,
  STARTER_DEPARTMENTS,
  STARTER_SPECIALIST,
  STARTER_TEAM,
  type StaffAgent,
  type TicketDetail,
  type TicketStage,
} from '@brenvik/shared-types';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/**
 * Serves as project id and as path at once, as HARBOUR does. The room in NOTES has an id apart
 * from its path.
 */
export const TIDEBOOK = '/home/robin/code/tidebook';
export const HARBOUR = '/home/robin/code/harbour-board';
export const NOTES = 'field-notes';

/**
 * One project for each person. Both the teams of the grants and homeProject are read from here, so
 * they cannot disagree. Someone without an entry, such as Selin, is on no team.
 */
const HOMES: Readonly<Record<string, string>> = {
  maya: TIDEBOOK,
  deniz: TIDEBOOK,
  arda: TIDEBOOK,
  kai: TIDEBOOK,
  ines: TIDEBOOK,
  lena: HARBOUR,
  noor: HARBOUR,
  mira: NOTES,
};
/**
 * Turns HOMES around: HARBOUR gives lena and noor, in the order of the entries. A project that is
 * nobody's home gives an empty team.
 */
const membersOf = (projectId: string) =>
  Object.keys(HOMES).filter((agentId) => HOMES[agentId] === projectId);

/**
 * The starter's fields come first in a spread, so that the ones written after them win.
 */
const people: readonly StaffAgent[] = [
  {
    ...STARTER_SPECIALIST,
    id: 'selin',
    name: 'Selin',
    role: 'Assistant',
    position: 'assistant',
    department: 'operations',
    hue: 350,
    mode: 'ask',
  },
  ...STARTER_TEAM,
  {
    ...STARTER_SPECIALIST,
    id: 'mira',
    name: 'Mira',
    role: 'Content writer',
    skill: 'content writing',
    template: 'writer',
    hue: 260,
  },
];
/** Taro has no project and is in the lounge. */
export const exampleRoster: readonly StaffAgent[] = people.map((agent) =>
  HOMES[agent.id] ? { ...agent, homeProject: HOMES[agent.id] } : agent,
);

/**
 * The grants count back from now as the tickets do, and have to be older than the tickets of their
 * project. For harbour-board 6 days are 8640 minutes, while HB-12, its oldest ticket in TICKETS,
 * was created 4000 minutes ago.
 */
export const exampleCompany = (now: number): HqCompany => ({
  name: 'Brenvik HQ',
  departments: STARTER_DEPARTMENTS,
  connections: [],
  dailyBudgetUsd: 10,
  pool: { failover: true, crossReview: true, routing: true },
  grants: [
    {
      projectId: TIDEBOOK,
      name: 'tidebook',
      path: TIDEBOOK,
      purpose: 'A tide table for people who walk along the coast.',
      scope: 'run',
      team: membersOf(TIDEBOOK),
      budgetUsdPerDay: 5,
      branches: ['main'],
      grantedAt: now - 9 * DAY,
    },
    {
      projectId: HARBOUR,
      name: 'harbour-board',
      path: HARBOUR,
      scope: 'propose',
      team: membersOf(HARBOUR),
      budgetUsdPerDay: 0,
      branches: ['main'],
      grantedAt: now - 6 * DAY,
    },
    {
      projectId: NOTES,
      name: 'Field notes',
      kind: 'space',
      path: '/home/robin/.brenvik/rooms/field-notes',
      purpose: 'Posts about the coast, and what the ferry survey says.',
      web: true,
      folders: [{ path: '/home/robin/Documents/survey', write: true }],
      scope: 'propose',
      team: membersOf(NOTES),
      budgetUsdPerDay: 0,
      branches: [],
      grantedAt: now - 3 * DAY,
    },
  ],
});

/** Distributes over the kinds, so that each event keeps its own fields. */
export type NewEvent = {
  /**
   * The time and the number are left out because they are given when the event is written to a
   * log. A runId may be left out too and becomes 'hq' there; the events of runs() bring their own.
   */
  [Kind in OfficeEventKind]: Omit<OfficeEventOf<Kind>, 'ts' | 'seq' | 'runId'> & {
    readonly runId?: string;
  };
}[OfficeEventKind];

/**
 * A part takes its number from its place in the list. It has no age of its own: its steps are
 * spread over the last 70 percent of the time of the whole ticket.
 */
interface Part {
  readonly title: string;
  readonly area: string;
  readonly stage: TicketStage;
  readonly assignee: string;
  /**
   * Is also the actor of the part's last step. Without a reviewer the assignee is.
   */
  readonly reviewer?: string;
  readonly tester?: string;
  readonly note?: string;
  readonly detail?: TicketDetail;
}
/**
 * Says only where a ticket stands now; the way there comes from STEPS_BEFORE. In age, created must
 * not be smaller than moved, or the steps would run backwards in time.
 */
interface Whole {
  readonly key: string;
  readonly projectId: string;
  readonly title: string;
  readonly description?: string;
  readonly stage: TicketStage;
  /** Minutes since it was created and since its last step. */
  readonly age: readonly [created: number, moved: number];
  readonly note?: string;
  readonly detail?: TicketDetail;
  readonly assignee?: string;
  readonly parts?: readonly Part[];
}

/**
 * Backticks and the dollar signs before braces are escaped, as they would otherwise end this
 * string or insert a value. An empty context line of a diff still starts with one space, so an
 * editor that trims the ends of lines would damage the patch.
 */
const PATCH = `diff --git a/src/units.ts b/src/units.ts
index 3b18e51..9f2c1aa 100644
--- a/src/units.ts
+++ b/src/units.ts
@@ -8,9 +8,12 @@ export const METRE = 'm';
 
-/** As the station reports it. */
-export function height(metres: number): string {
-  return \`\${metres} m\`;
+const CENTIMETRES = new Intl.NumberFormat(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 });
+
+/** In whole centimetres, so that the chart does not jump. */
+export function height(metres: number): string {
+  return \`\${CENTIMETRES.format(metres)} m\`;
 }
 
 export function hour(date: Date): string {
diff --git a/src/export.ts b/src/export.ts
index 77ab0c2..c0ffee1 100644
--- a/src/export.ts
+++ b/src/export.ts
@@ -21,4 +21,4 @@ const columns = ['station', 'time', 'height'];
 export const row = (tide: Tide) => [
   tide.station,
   tide.time.toISOString(),
-  height(tide.metres),
+  String(tide.metres),
 ];
`;
const FILES = [
  { path: 'src/units.ts', added: 6, removed: 3 },
  { path: 'src/export.ts', added: 1, removed: 1 },
];
/**
 * The same object stands in the details of several tickets, so it must not be changed in place. A
 * ticket that differs spreads it and replaces whole fields: the second part of TIDE-41 swaps
 * review for a skipped one and keeps the files, tests and qa.
 */
const GREEN: TicketDetail = {
  files: FILES,
  patch: PATCH,
  branch: 'hq/tide-41',
  tests: { command: 'npm test', ok: true, output: '42 passed' },
  review: { verdict: 'approve', by: 'deniz', comments: ['One rule for chart, list and title.'] },
  qa: {
    verdict: 'pass',
    by: 'ines',
    note: 'Read heights of three stations in the running app.',
    checks: [{ command: 'npm test', ok: true }],
  },
};

/**
 * The order here matters in the log only between events of the same minute. Part numbers follow
 * the place in parts: 'Read the record first' is TIDE-42.2, and runs() and exampleRunLogs call it
 * that, so a part put in front of it would leave them with the wrong number.
 */
const TICKETS: readonly Whole[] = [
  {
    key: 'TIDE-41',
    projectId: TIDEBOOK,
    title: 'Round water heights to centimetres',
    description:
      'Heights jump between 2.4 m and 2.43 m as the chart moves. Show centimetres everywhere, and keep the raw value for the table export.',
    stage: 'awaiting-approval',
    age: [180, 12],
    detail: {
      ...GREEN,
      lead: 'deniz',
      inboxItemId: 'inbox-tide-41',
      signOff: { verdict: 'approve', by: 'deniz', notes: ['As asked.'] },
    },
    parts: [
      {
        title: 'One rounding rule for chart, list and title',
        area: 'frontend',
        stage: 'done',
        assignee: 'kai',
        reviewer: 'deniz',
        tester: 'ines',
        detail: GREEN,
      },
      {
        title: 'Keep the raw value in the export',
        area: 'backend',
        stage: 'done',
        assignee: 'arda',
        reviewer: 'kai',
        tester: 'ines',
        detail: { ...GREEN, review: { verdict: 'skipped', comments: ['No other model is free.'] } },
      },
    ],
  },
  {
    key: 'TIDE-47',
    projectId: TIDEBOOK,
    title: 'Show the moon phase under the date',
    stage: 'intake',
    age: [4, 4],
  },
  {
    key: 'NOTES-9',
    projectId: NOTES,
    title: 'Collect the ferry survey answers',
    stage: 'intake',
    age: [120, 120],
  },
  {
    key: 'TIDE-44',
    projectId: TIDEBOOK,
    title: 'Home screen widget with the next tide',
    stage: 'planning',
    age: [30, 18],
    assignee: 'maya',
  },
  {
    key: 'HB-19',
    projectId: HARBOUR,
    title: 'Remember the last harbour',
    stage: 'in-progress',
    age: [300, 180],
    parts: [
      { title: 'Store the choice', area: 'backend', stage: 'ready', assignee: 'lena' },
      { title: 'Open it at the start', area: 'frontend', stage: 'ready', assignee: 'lena' },
    ],
  },
  {
    key: 'TIDE-42',
    projectId: TIDEBOOK,
    title: 'Keep the last week readable offline',
    stage: 'in-progress',
    age: [240, 6],
    detail: { urgent: true },
    parts: [
      {
        title: 'Keep one record per station',
        area: 'backend',
        stage: 'done',
        assignee: 'arda',
        reviewer: 'deniz',
        tester: 'ines',
        detail: GREEN,
      },
      { title: 'Read the record first', area: 'frontend', stage: 'in-progress', assignee: 'kai' },
      { title: 'Say how old the table is', area: 'frontend', stage: 'ready', assignee: 'kai' },
    ],
  },
  {
    key: 'TIDE-39',
    projectId: TIDEBOOK,
    title: 'Import station names in two languages',
    stage: 'in-progress',
    age: [500, 2],
    parts: [
      {
        title: 'Import station names in two languages',
        area: 'backend',
        stage: 'in-progress',
        assignee: 'arda',
      },
    ],
  },
  {
    key: 'HB-16',
    projectId: HARBOUR,
    title: 'Dark map tiles',
    stage: 'in-progress',
    age: [900, 26],
    parts: [
      {
        title: 'Dark map tiles',
        area: 'frontend',
        stage: 'changes-requested',
        assignee: 'lena',
        reviewer: 'noor',
        note: 'Labels vanish below zoom 9.',
        detail: {
          files: [{ path: 'src/map/tiles.ts', added: 31, removed: 8 }],
          review: {
            verdict: 'changes',
            by: 'noor',
            comments: ['src/map/tiles.ts:40 drops the labels below zoom 9'],
          },
        },
      },
    ],
  },
  {
    key: 'HB-20',
    projectId: HARBOUR,
    title: 'Berths open in a new tab',
    stage: 'in-progress',
    age: [700, 50],
    parts: [
      {
        title: 'Berths open in a new tab',
        area: 'frontend',
        stage: 'qa-failed',
        assignee: 'lena',
        reviewer: 'noor',
        tester: 'ines',
        note: 'A middle click opens two tabs.',
      },
    ],
  },
  {
    key: 'HB-17',
    projectId: HARBOUR,
    title: 'Berth colours that colour-blind people can tell apart',
    stage: 'in-progress',
    age: [400, 1],
    parts: [
      {
        title: 'Berth colours',
        area: 'frontend',
        stage: 'in-review',
        assignee: 'lena',
        reviewer: 'noor',
        detail: { files: [{ path: 'src/colours.css', added: 14, removed: 9 }] },
      },
    ],
  },
  {
    key: 'TIDE-45',
    projectId: TIDEBOOK,
    title: 'Keyboard steps through the days',
    stage: 'in-progress',
    age: [350, 9],
    parts: [
      {
        title: 'Keyboard steps through the days',
        area: 'frontend',
        stage: 'in-qa',
        assignee: 'kai',
        reviewer: 'deniz',
        tester: 'ines',
        detail: GREEN,
      },
    ],
  },
  {
    key: 'TIDE-36',
    projectId: TIDEBOOK,
    title: 'Share a tide as a picture',
    stage: 'stopped',
    age: [1500, 70],
    note: 'Needs you — the share menu needs an icon that nobody here may draw.',
    parts: [
      {
        title: 'Share a tide as a picture',
        area: 'frontend',
        stage: 'stopped',
        assignee: 'kai',
        note: 'Needs you — the share menu needs an icon that nobody here may draw.',
      },
    ],
  },
  {
    key: 'NOTES-8',
    projectId: NOTES,
    title: 'What the ferry survey says',
    stage: 'awaiting-approval',
    age: [600, 40],
    assignee: 'mira',
    detail: { inboxItemId: 'inbox-space-notes-8' },
  },
  {
    key: 'HB-12',
    projectId: HARBOUR,
    title: 'Play a sound when a ship arrives',
    stage: 'declined',
    age: [4000, 2900],
  },
  ...['Faster first paint', 'Sort berths by length', 'Print the tide table'].map(
    (title, index): Whole => ({
      key: `TIDE-${30 + index}`,
      projectId: index === 1 ? HARBOUR : TIDEBOOK,
      title,
      stage: 'done',
      age: [3000 + 400 * index, 1400 + 300 * index],
      detail: { files: FILES },
      parts: [{ title, area: 'frontend', stage: 'done', assignee: 'kai', detail: GREEN }],
    }),
  ),
];

/** What a ticket went through before it came to a stage. */
const STEPS_BEFORE: Readonly<Record<TicketStage, readonly TicketStage[]>> = {
  intake: [],
  planning: [],
  ready: [],
  'in-progress': ['ready'],
  'in-review': ['ready', 'in-progress'],
  'changes-requested': ['ready', 'in-progress', 'in-review'],
  'in-qa': ['ready', 'in-progress', 'in-review'],
  'qa-failed': ['ready', 'in-progress', 'in-review', 'in-qa'],
  'awaiting-approval': ['planning', 'in-progress'],
  done: ['ready', 'in-progress', 'in-review', 'in-qa'],
  declined: ['planning', 'in-progress', 'awaiting-approval'],
  stopped: ['in-progress'],
};

/**
 * An agent who is not in the roster, or has no model there, gets the specialist's.
 */
const agentModel = (agentId: string) =>
  exampleRoster.find(({ id }) => id === agentId)?.model ?? STARTER_SPECIALIST.model;

/** The whole log of the example, with times in minutes before now. */
function* story(extraTickets: number): Generator<readonly [minutesAgo: number, event: NewEvent]> {
  // What is left in named is key, projectId, title and description, which go into the created
  // event as they are. The fields taken out here only shape the events that follow.
  for (const { age, parts = [], stage, note, detail, assignee, ...named } of [
    ...TICKETS,
    ...manyTickets(extraTickets),
  ]) {
    const [created, moved] = age;
    // Ids are keys in lower case, so TIDE-41 becomes tide-41. The feedback in runs() refers to a
    // part in this form.
    const id = named.key.toLowerCase();
    const ref = { ...named, id };
    const span = created - moved;
    yield [created, { kind: 'ticket.created', ticket: ref }];
    // A ticket in intake has only been created, so no move follows. For the others their own stage
    // closes the list: a declined one goes through planning, in-progress and awaiting-approval,
    // and then declined.
    const steps = stage === 'intake' ? [] : [...STEPS_BEFORE[stage], stage];
    for (const [index, step] of steps.entries()) {
      const isLast = index === steps.length - 1;
      // The note is about the stage where the ticket stands now, so the earlier steps go without
      // it.
      const change = { stage: step, actor: 'deniz', assignee, ...(isLast && { note }) };
      // The steps are evenly spaced and the last one falls on moved. TIDE-41 has a span of 168 and
      // three steps, which gives 124, 68 and 12 minutes ago. As the span is divided by the number
      // of steps, the first move stays clear of the creation at 180.
      yield [
        moved + (span * (steps.length - 1 - index)) / steps.length,
        { kind: 'ticket.moved', ticketId: id, ...change },
      ];
    }
    // Falls in the same minute as the last move. It stays behind it in the log because it is
    // yielded later and the sort in exampleLog is stable.
    if (detail) yield [moved, { kind: 'ticket.detail', ticketId: id, detail }];
    for (const [index, part] of parts.entries()) {
      const partId = `${id}.${index + 1}`;
      const { title, area: specialty } = part;
      const key = `${named.key}.${index + 1}`;
      const { projectId } = named;
      // Parts are filed when 30 percent of the span has gone by. For TIDE-41 that is 12 + 168 *
      // 0.7, or 129.6 minutes ago.
      const filed = moved + span * 0.7;
      const partRef = { id: partId, key, title, projectId, parentId: id, specialty };
      yield [filed, { kind: 'ticket.created', ticket: partRef }];
      // Intake is no exception here, as it is for a whole ticket: a part in that stage would get a
      // move into it.
      const partSteps = [...STEPS_BEFORE[part.stage], part.stage];
      for (const [place, step] of partSteps.entries()) {
        const { assignee: builder, reviewer, tester } = part;
        const isLast = place === partSteps.length - 1;
        // Spaced as above, but between the filing and moved. The first part of TIDE-41 has five
        // steps, 23.52 minutes apart, from 106.08 down to 12. The builder is the actor until the
        // last step, which goes to the reviewer if there is one.
        yield [
          moved + ((filed - moved) * (partSteps.length - 1 - place)) / partSteps.length,
          {
            kind: 'ticket.moved',
            ticketId: partId,
            stage: step,
            actor: (isLast && reviewer) || builder,
            assignee: builder,
            reviewer,
            tester,
            ...(isLast && part.note && { note: part.note }),
          },
        ];
      }
      if (part.detail)
        yield [moved, { kind: 'ticket.detail', ticketId: partId, detail: part.detail }];
    }
  }
  // Yielded after the tickets, so that in a shared minute the ticket comes first in the log:
  // TIDE-41 moves 12 minutes ago, and its inbox item of the same minute follows.
  yield* runs();
  yield* talk();
  yield* inbox();
}

/**
 * Goes round the twelve stages in the order of STEPS_BEFORE, so MORE-1 and MORE-13 are both in
 * intake. These tickets have no parts and no detail, and a count of 0 yields none.
 */
function* manyTickets(count: number): Generator<Whole> {
  const stages = Object.keys(STEPS_BEFORE) as TicketStage[];
  for (let index = 0; index < count; index++) {
    // Each spans 1000 minutes. The age grows with the number, so the last one is the oldest: of
    // 100 tickets, MORE-100 was created 5099 minutes ago and opens the log.
    yield {
      key: `MORE-${index + 1}`,
      projectId: index % 2 ? HARBOUR : TIDEBOOK,
      title: `Check station ${index + 1} of the coast`,
      stage: stages[index % stages.length] ?? 'intake',
      age: [5000 + index, 4000 + index],
      assignee: 'kai',
    };
  }
}

type Story = Generator<readonly [minutesAgo: number, event: NewEvent]>;

/**
 * Gives five agents a run each. No event here ends one, so each stays in the phase it is given;
 * the one of lena stays failed.
 */
function* runs(): Story {
  const working = [
    ['kai', TIDEBOOK, 'TIDE-42.2', 'editing', 'src/tides.ts', 6],
    ['arda', TIDEBOOK, 'TIDE-39.1', 'running-cmd', 'npm test', 2],
    ['noor', HARBOUR, 'HB-17.1 review', 'reading', 'src/colours.css', 1],
    ['maya', TIDEBOOK, 'TIDE-44', 'waiting-approval', 'Which size should it have?', 18],
    ['lena', HARBOUR, 'HB-16.1', 'failed', 'Anthropic is not taking work', 26],
  ] as const;
  // The start lies four minutes before the phase. For kai that is 10 and 6 minutes ago, and for
  // arda 6 and 2, the same times that exampleRunLogs uses. The runId ties the three events of a
  // run together and keeps exampleLog from filling in 'hq'.
  for (const [agentId, projectId, reason, phase, detail, since] of working) {
    const runId = `run-${agentId}`;
    const model = agentModel(agentId);
    yield [since + 4, { kind: 'run.started', runId, agentId, projectId, reason, model }];
    yield [since, { kind: 'run.phase', runId, agentId, phase, detail }];
    yield [since, { kind: 'run.usage', runId, agentId, tokens: 48_200, costUsd: 0.31, projectId }];
  }
  // Belongs to the run of arda above and comes a minute after its phase. The model it leaves is
  // looked up in the same way as the one in run.started, so the two agree.
  yield [
    1,
    {
      kind: 'run.fallback',
      runId: 'run-arda',
      agentId: 'arda',
      from: agentModel('arda'),
      to: { provider: 'openai', model: 'gpt-6' },
      reason: 'usage limit reached',
    },
  ];
  // The ticket is listed by its id in lower case, while the note for the reader has the key.
  yield [
    90,
    {
      kind: 'agent.feedback',
      agentId: 'kai',
      from: 'deniz',
      tone: 'praise',
      note: 'TIDE-41.1 went through review at the first try.',
      tickets: ['tide-41.1'],
    },
  ];
}

function* talk(): Story {
  // The question from maya, 18 minutes ago, falls in the same minute as the move of TIDE-44, the
  // waiting phase of the run and the item in the inbox. They tell one event and have to move
  // together.
  const said = [
    [
      200,
      'user',
      'all',
      'message',
      'The storm on Friday is the test: the table has to load at sea.',
    ],
    [199, 'deniz', 'all', 'message', 'Then **TIDE-42** comes first. @Kai takes the reading side.'],
    [60, 'user', 'kai', 'message', 'How far is the offline table?'],
    [59, 'kai', 'user', 'answer', 'The record is written. I am on the part that reads it first.'],
    [58, 'user', 'kai', 'message', 'Good.'],
    [18, 'maya', 'user', 'ask', 'Which size should the widget have: small, or also wide?'],
  ] as const;
  for (const [index, [minutes, from, to, kind, body]] of said.entries()) {
    // The index gives m0 to m5. Messages that exampleCompany adds later have a hyphen, as in
    // m-120, so the two cannot clash.
    const message = { id: `m${index}`, from, to, kind, body };
    yield [minutes, { kind: 'crew.message', message }];
  }
}

function* inbox(): Story {
  // The type of the item is taken from NewEvent by its kind, so each item is checked where it is
  // written. With 'as const' the result is a pair, as Story asks for, and not an array of mixed
  // values.
  const add = (minutes: number, item: Extract<NewEvent, { kind: 'inbox.added' }>['item']) =>
    [minutes, { kind: 'inbox.added', item }] as const;
  // The id is the one that TIDE-41 has as inboxItemId, and 12 is the minute of its last move. An
  // id changed on one side only would leave the ticket pointing at nothing.
  yield add(12, {
    id: 'inbox-tide-41',
    kind: 'patch',
    agentId: 'deniz',
    projectId: TIDEBOOK,
    title: 'TIDE-41 · Round water heights to centimetres',
    summary: 'One rule for chart, list and title. The export keeps the raw value.',
    body: PATCH,
    files: FILES,
  });
  yield add(18, {
    id: 'inbox-auto-size',
    kind: 'question',
    agentId: 'maya',
    projectId: TIDEBOOK,
    title: 'TIDE-44 · Which size should the widget have?',
    body: 'The small size shows the next tide. The wide one has room for the whole day. Which should we build first?',
  });
  // Tied to NOTES-8 in the same way, by its id and by the minute 40.
  yield add(40, {
    id: 'inbox-space-notes-8',
    kind: 'report',
    agentId: 'mira',
    projectId: NOTES,
    title: 'NOTES-8 · What the ferry survey says',
    summary: 'Most people want earlier boats on weekdays.',
    body: '## What people want\n\n- **Earlier boats** on weekdays: 61 of 80\n- A bicycle rack: 34 of 80\n',
    task: { title: 'What the ferry survey says', description: 'Read the answers and sum them up.' },
    attachments: [
      { name: 'ferry-survey.md', path: '/home/robin/.brenvik/rooms/field-notes/a.md', bytes: 4210 },
      {
        name: 'data/answers.csv',
        path: '/home/robin/.brenvik/rooms/field-notes/b.csv',
        bytes: 81_000,
      },
    ],
  });
  yield add(75, {
    id: 'inbox-auto-ideas',
    kind: 'report',
    agentId: 'ines',
    projectId: TIDEBOOK,
    title: 'Ideas from this week',
    body: 'Three things that came up while testing.',
    ideas: [
      { id: 'i1', title: 'Show the wind', detail: 'People open a second app for it.' },
      { id: 'i2', title: 'Larger tap areas', detail: 'The arrows are hard to hit with gloves.' },
    ],
  });
  // The first word makes the id, as in inbox-hire-1, and picks the project: staff goes to HARBOUR
  // and the rest to TIDEBOOK. The item itself is a review in all four cases.
  const offers = [
    ['hire', 'Hire · Emre, iOS engineer', 'The widget needs somebody who knows the platform.'],
    ['staff', 'Staff harbour-board', 'It has no lead.'],
    ['fire', 'Let go · Taro, DevOps engineer', 'He has had no work for two weeks.'],
    ['duties', 'Standing duties for tidebook', '- Every Monday: update the packages'],
  ] as const;
  for (const [index, [kind, title, body]] of offers.entries()) {
    yield add(100 + index, {
      id: `inbox-${kind}-1`,
      kind: 'review',
      agentId: 'selin',
      projectId: kind === 'staff' ? HARBOUR : TIDEBOOK,
      title,
      summary: body,
      body,
    });
  }
  const decided = [
    ['inbox-tide-30', 'patch', 'Faster first paint', 'applied'],
    ['inbox-hb-12', 'patch', 'Play a sound when a ship arrives', 'declined'],
    ['inbox-tide-32', 'patch', 'Print the tide table', 'changes'],
    ['inbox-auto-first', 'question', 'Which stations come first?', 'applied'],
  ] as const;
  // Each item is decided 100 minutes after it was added: inbox-tide-30 comes 1500 minutes ago and
  // is applied 1400 minutes ago. The index moves both times alike, so the distance holds.
  for (const [index, [id, kind, title, decision]] of decided.entries()) {
    yield add(1500 + index, { id, kind, agentId: 'kai', projectId: TIDEBOOK, title, body: PATCH });
    yield [1400 + index, { kind: 'inbox.decided', itemId: id, decision, ok: true }];
  }
}

/**
 * The seq numbers are given out after the sort and run from 1 without gaps. exampleCompany relies
 * on this when it slices the log by seq and when it numbers new events from the length.
 */
export function exampleLog(now: number, extraTickets = 0): OfficeEvent[] {
  // The generators overlap in time, so all of them are run to their end before the sort. More
  // minutes ago means earlier, hence the larger number goes first. Even spacing gives fractions
  // such as 129.6 minutes, and the rounding keeps ts in whole milliseconds.
  return [...story(extraTickets)]
    .sort(([earlier], [later]) => later - earlier)
    .map(([minutesAgo, event], index) => ({
      runId: 'hq',
      ...event,
      ts: Math.round(now - minutesAgo * MINUTE),
      seq: index + 1,
    }));
}

/**
 * Has lines for kai and arda only, under their agent ids. Neither log has an end after its start,
 * so isRunLive holds for both. The first line of each has to stay at the minute where runs()
 * starts the run, 10 for kai and 6 for arda.
 */
export function exampleRunLogs(now: number): Record<string, readonly RunLogLine[]> {
  const at = (minutesAgo: number) => now - minutesAgo * MINUTE;
  return {
    kai: [
      { k: 'start', text: 'TIDE-42.2 · Read the record first', ts: at(10) },
      { k: 'prompt', text: 'Read the stored record before the network answers.', ts: at(10) },
      { k: 'think', text: 'The table is drawn by the same component in both cases.', ts: at(9) },
      { k: 'tool', tool: 'Read', text: 'src/tides.ts', path: 'src/tides.ts', ts: at(8) },
      { k: 'out', text: '212 lines', ts: at(8) },
      { k: 'edit', tool: 'Edit', text: 'src/tides.ts', path: 'src/tides.ts', ts: at(6) },
      { k: 'say', text: 'The stored table shows at once. The network replaces it.', ts: at(6) },
    ],
    arda: [
      { k: 'start', text: 'TIDE-39.1 · Import station names in two languages', ts: at(6) },
      { k: 'tool', tool: 'Bash', text: 'npm test', ts: at(2) },
      { k: 'out', text: '1 failed, 41 passed', error: true, ts: at(2) },
    ],
  };
}
