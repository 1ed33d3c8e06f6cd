/** A pointer for the agents. `value` is the command line when `type` is "command". */
export interface SkillReference {
  /**
   * A plain string, so the compiler accepts any kind and a misspelt one goes unnoticed. The two
   * references in the list below, under `ui-ux` and `frontend-react`, both use "command". Code
   * that reads a reference has to compare this field before it treats `value` as something to run.
   */
  readonly type: string;
  /**
   * Program and arguments stand together in one string, such as `npm run build`, so running it
   * takes a shell or a split into words. Both commands in the list depend on the folder they start
   * in: the first needs a `build` script in the package there, and the second passes `.` as its
   * target. The second also names an exact package version, so npx does not move to a newer one
   * until this text is edited.
   */
  readonly value: string;
  /**
   * Says what following the pointer brings and when, for example that the build catches type and
   * bundling regressions after interface changes. Both references in the list have one, but the
   * type lets a custom skill leave it out, so text made from it has to cope with `undefined`.
   */
  readonly description?: string;
}

/** A bundle of guidance for one kind of work. Custom skills have the same form. */
export interface BuiltInSkill {
  /** Stored tasks refer to the skill by it. */
  readonly id: string;
  /**
   * The built-in skills all get 2 from `skill()`, so raising the number there raises it for the
   * whole list at once. It does not follow from the content: rewording a prompt leaves it as it
   * is, and whoever compares versions sees no change until the helper is edited too.
   */
  readonly version: number;
  /**
   * The label for people, independent of `id`: the skill with the id `a11y` is named
   * "Accessibility", and `ui-ux` is "UI / UX". Neither can be computed from the other, so a lookup
   * goes by `id`. That also means that a name can be reworded without breaking the reference in a
   * stored task.
   */
  readonly name: string;
  /**
   * A summary of what the skill covers, not an instruction; the instructions are in `prompts`. In
   * `frontend` and `backend` it is also where a reader learns that the skill is a legacy umbrella.
   * Their subjects are covered more closely by `frontend-react` and `frontend-electron`, and by
   * `backend-api` and `backend-data`.
   */
  readonly description: string;
  /**
   * One symbol kept as text, not a file name or the key of an image. Some are single UTF-16 units
   * and others are pairs: "✦" has length 1 and "🎨" has length 2. Cutting or measuring the string
   * by `length` can therefore split a symbol in half, and how wide it is drawn depends on the
   * font.
   */
  readonly icon: string;
  /**
   * Tells the skills of this list from custom ones, which have the same form and so cannot be
   * recognised by their shape. `skill()` sets it to true, and the type of its parameter leaves it
   * out, so an entry written below cannot state it. It is a full boolean because the interface
   * describes custom skills as well.
   */
  readonly builtIn: boolean;
  /**
   * A free string that the compiler does not check, so a typing error would silently open a new
   * group. The list uses four values: seven skills are "domain", and "platform", "execution" and
   * "quality" have three each. The group does not follow from the id: `frontend` is "domain",
   * while `frontend-react` and `frontend-electron` are "platform".
   */
  readonly category: string;
  /**
   * Lower-case words, joined by hyphens where there are several, as in `design-system`. They are
   * not unique to a skill: `validation` stands in `backend`, `backend-api` and `testing`, so a
   * search by tag can return several. The tag `legacy` is the one field by which code can
   * recognise the two umbrella skills without reading their descriptions. A tag may also equal the
   * id of another skill, as `a11y` does in `ui-ux`, and is no reference to it.
   */
  readonly tags: readonly string[];
  /** Ids of skills whose guidance this one includes. */
  readonly extends?: readonly string[];
  /**
   * Guidance sorted by the role that reads it. The object is required but each role in it is
   * optional, so even `{}` satisfies the type, and a reader has to check the role it wants. The
   * sixteen skills below fill `pm`, `developer`, `reviewer` and `qa`. The compiler does not notice
   * when a new entry forgets one of these.
   */
  readonly prompts: {
    /**
     * For the stage before any code changes. Each text in the list starts with "Find out" and then
     * says what to make of the answer. `backend-data`, for example, first asks what data exists
     * and how much, and then wants schema changes in steps that old and new code can both live
     * with.
     */
    readonly pm?: string;
    /**
     * None of the built-in skills sets it, so reading it from this list gives `undefined` each
     * time, and code that wants guidance for a planner needs an answer for that case. Advice on
     * dividing the work is in the `pm` texts instead: `refactor` asks there for steps that each
     * leave everything working. A custom skill may still fill it.
     */
    readonly planner?: string;
    /**
     * How to do the work, often with an order that matters: `bugfix` wants the defect reproduced
     * before the cause is sought, and `performance` wants a measurement before any change. The
     * other roles build on this. The failing test asked for in `bugfix` is the one that its
     * `reviewer` text checks, so a changed instruction here may call for a change there.
     */
    readonly developer?: string;
    /**
     * What to judge in a finished change. Each text in the list starts with "Verify" and names
     * properties to confirm, where `qa` names actions to carry out. In `backend-data`, the
     * reviewer confirms that the migration can be undone, while `qa` runs it up, down and up
     * again.
     */
    readonly reviewer?: string;
    /**
     * What to try in the running result, with the awkward cases spelled out. It overlaps with
     * `prefill.testStrategy`, which puts similar checks in a list: in `node-service`, both ask for
     * a stop in the middle of work. The two are separate texts, so a check that changes has to be
     * changed in both.
     */
    readonly qa?: string;
  };
  /**
   * Text sorted by subject, where `prompts` sorts it by role. Both the group and each member of it
   * are optional, so a reader needs something like `skill.prefill?.techContext` and can still get
   * `undefined`. All built-in skills have `acceptanceCriteria` and `testStrategy`, but `bugfix`
   * and `testing` have no `techContext`. The values are finished strings, so code that adds to
   * them works on text, not on arrays.
   */
  readonly prefill?: {
    /**
     * One string with a dash before each criterion, made by `lines()`. The built-in skills give
     * four criteria each, which makes four lines with three line breaks and none at the end.
     * Whoever appends a fifth has to put a line break in front of it, or it runs on from the
     * fourth. Each criterion describes a state that holds when the work is done, not a step
     * towards it.
     */
    readonly acceptanceCriteria?: string;
    /**
     * Plain prose without dashes, unlike the two members around it, so it does not go through
     * `lines()`. It gives the facts behind the advice: in `backend-data` it says that the old and
     * the new version use the database at the same time during a deployment, which is why the `pm`
     * text there wants changes in steps. Changing such a fact means reading the prompts of that
     * skill again.
     */
    readonly techContext?: string;
    /**
     * Has the same dashed form as `acceptanceCriteria`, with three steps in each built-in skill.
     * The dashes carry no numbers, so only the position shows the order, and in some skills that
     * order counts: `performance` records a baseline first and measures again after each change.
     * Sorting or shuffling these lines would lose that.
     */
    readonly testStrategy?: string;
  };
  /**
   * Short phrases in an array, three in each built-in skill. Unlike the lists in `prefill`, they
   * carry no dashes, so whoever shows them adds the layout, and each can be shown or ticked off on
   * its own. They are statements to be judged, not commands: "The change is minimal" cannot be
   * run. The field is optional, so a custom skill may come without it.
   */
  readonly qualityGates?: readonly string[];
  readonly relatedGlobs?: readonly string[];
  /**
   * Only `ui-ux` and `frontend-react` have any, with one each; for the others the field is
   * missing, so a loop over it needs a fallback. These are pointers and nothing more: this module
   * runs none of the commands.
   */
  readonly references?: readonly SkillReference[];
}

/**
 * Completes an entry with the two fields that are the same for all built-in skills. `skill({ id:
 * 'bugfix', … })` gives `{ version: 2, builtIn: true, id: 'bugfix', … }`. `Omit` makes the
 * compiler refuse either field in a literal entry. This matters because `given` is spread last: a
 * value that got past the type check would replace the default. The spread copies one level only,
 * so `prompts`, `prefill` and the arrays remain the objects that were passed in.
 */
const skill = (given: Omit<BuiltInSkill, 'version' | 'builtIn'>): BuiltInSkill => ({
  version: 2,
  builtIn: true,
  ...given,
});

/**
 * Turns its arguments into one dashed list, because the members of `prefill` are strings and not
 * arrays: `lines('A', 'B')` gives "- A", a line break and "- B". The break comes from `join`, so
 * it stands only between items. An item that contained a line break itself would get a dash on its
 * first line only, so each item is kept to a single line.
 */
const lines = (...items: string[]) => items.map((item) => `- ${item}`).join('\n');

/**
 * Built once, when the module loads. `skill` and `lines` have to stay above it: they are
 * constants, and calling them before their own lines have run would throw. Importers share this
 * one array, and `readonly` binds only the compiler, so a change made at run time would reach them
 * all. Nothing checks that ids are unique; of two equal ones, a search with `find` would return
 * the first. Renaming or removing an id leaves stored tasks pointing at nothing in this list,
 * which also holds for the two legacy skills.
 */
export const BUILT_IN_SKILLS: readonly BuiltInSkill[] = [
  skill({
    id: 'ui-ux',
    name: 'UI / UX',
    description: 'Interaction design, layout clarity, accessibility, and responsive polish.',
    icon: '✦',
    category: 'domain',
    tags: ['ui', 'ux', 'design-system', 'responsive', 'a11y'],
    prompts: {
      pm: 'Find out who uses the screen, what they want to finish there and where they hesitate today. Break the work down by user flow, and name the empty, loading and error states of each.',
      developer:
        "Build from the project's existing components, spacing and type scale before you add anything new. Give every state a deliberate design, and make the main action obvious at every width.",
      reviewer:
        'Verify that the layout leads the eye to what matters, that the same thing looks and behaves the same everywhere, and that no state was left to chance.',
      qa: 'Walk the main flow as a first-time user, by mouse, by keyboard and on a narrow screen. Try very long, very short and missing content.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The main action of the screen is clear without explanation',
        'Empty, loading, error and success states are all designed',
        'The layout holds from the narrowest to the widest supported width',
        'Every control can be reached by keyboard and has a visible focus',
      ),
      techContext:
        'Design tokens and shared components are the source of truth for spacing, type and colour. New patterns need a reason that the existing ones cannot meet.',
      testStrategy: lines(
        'Go through the main flow at a narrow, a medium and a wide width',
        'Force each state: empty, loading, failed and very long content',
        'Repeat the flow with the keyboard alone',
      ),
    },
    qualityGates: [
      'Existing components and tokens are reused',
      'Every state has a design',
      'Text and controls meet the contrast requirements',
    ],
    relatedGlobs: [
      'src/**/*.{tsx,jsx,vue,svelte}',
      'src/**/*.{css,scss}',
      '**/components/**',
      '**/styles/**',
    ],
    references: [
      {
        type: 'command',
        value: 'npm run build',
        description: 'Catches type and bundling regressions after interface changes.',
      },
    ],
  }),
  skill({
    id: 'frontend',
    name: 'Frontend',
    description: 'Legacy umbrella skill for UI components, styling, and interaction work.',
    icon: '🎨',
    category: 'domain',
    tags: ['ui', 'components', 'responsive', 'legacy'],
    prompts: {
      pm: 'Find out which screens and components the request touches and who else uses them. Split the work so that each part shows a visible result.',
      developer:
        'Change the component that owns the behaviour, and keep styling and interaction consistent with its neighbours. Handle loading, empty and error states together with the main one.',
      reviewer:
        'Verify that the change stays inside the components it is about, reuses what exists and leaves other users of the same styles as they were.',
      qa: 'Exercise the changed screens in a running app, at several widths and with real data. Look at the other places that use the same components.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The interface behaves as the request describes',
        'Screens that share the changed components still look and work the same',
        'Loading, empty and error states are handled',
        'There are no new errors or warnings in the console',
      ),
      techContext:
        'The interface is made of shared components and styles. A change to one of them reaches every screen that uses it.',
      testStrategy: lines(
        'Try the changed interaction in the running app',
        'Compare the screens that share the changed components before and after',
        "Run the project's component tests and its build",
      ),
    },
    qualityGates: [
      'No new console errors',
      'Shared components keep their contract',
      'The layout works at every supported width',
    ],
    relatedGlobs: ['src/**/*.{ts,tsx,js,jsx}', 'src/**/*.{css,scss}', '**/*.html'],
  }),
  skill({
    id: 'frontend-react',
    name: 'Frontend React',
    description:
      'React component architecture, state flow, rendering behavior, and component ergonomics.',
    icon: '⚛',
    category: 'platform',
    tags: ['react', 'components', 'hooks', 'rendering'],
    prompts: {
      pm: 'Find out which components own the state in question and how it reaches the others. Break the work down along component boundaries, so that each part can be rendered and tested alone.',
      developer:
        'Keep state with the component that owns it, and compute while rendering whatever can be computed. Use effects only to talk to something outside React, and clean up after each one.',
      reviewer:
        'Verify that hooks follow their rules, that effects list what they read and clean up, and that no state is a copy of other state. Check that keys are stable and that components stay small enough to read.',
      qa: 'Exercise quick repeated input, navigation away during a request, and switching between items. Watch for stale data, lost input and needless re-rendering.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'Each piece of state has one owner',
        'The interface never shows data of an earlier item or request',
        'Input and focus survive re-rendering',
        'Components can be used without knowing how they work inside',
      ),
      techContext:
        'The interface is built with React components and hooks. Rendering must stay free of side effects, because React may repeat or drop it.',
      testStrategy: lines(
        'Test components through what the user sees and does',
        'Cover fast changes of props and unmounting during a request',
        'Check with the profiler that an update renders only what changed',
      ),
    },
    qualityGates: [
      'Hook rules hold without suppressed warnings',
      'Effects clean up after themselves',
      'No state repeats what can be computed',
    ],
    relatedGlobs: ['src/**/*.{tsx,jsx}', 'src/**/use*.{ts,tsx}', '**/components/**'],
    references: [
      {
        type: 'command',
        value: 'npx react-doctor@0.9.23 . --scope changed --verbose --no-telemetry',
        description: 'Audits component correctness and architecture after changes.',
      },
    ],
  }),
  skill({
    id: 'frontend-electron',
    name: 'Frontend Electron',
    description: 'Renderer/main/preload boundaries, IPC safety, and Electron-specific UX.',
    icon: '⌁',
    category: 'platform',
    tags: ['electron', 'ipc', 'preload', 'renderer'],
    prompts: {
      pm: 'Find out which process owns each part of the request: the page, the bridge or the main process. Plan the message contract between them before the parts on either side.',
      developer:
        'Keep system access in the main process and give the page only the narrow calls it needs. Validate every argument on the system side, and remove listeners when a window closes.',
      reviewer:
        'Verify that isolation and the sandbox stay on, that the bridge exposes no general-purpose call, and that each handler checks its sender and its input.',
      qa: 'Exercise the feature with several windows, after a reload and after sleep. Try the shortcuts, menus and dialogs of each supported operating system.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The page works without direct access to the system',
        'Every message between the processes has one definition that both sides use',
        'Closing or reloading a window leaves no listener or process behind',
        'The feature follows the conventions of each supported operating system',
      ),
      techContext:
        'The app runs a main process with system access and sandboxed pages, joined by a preload bridge. Whatever the bridge exposes, any script in the page can call.',
      testStrategy: lines(
        'Test main-process handlers with valid, invalid and missing arguments',
        'Open, reload and close several windows while the feature is in use',
        'Try the packaged app, not only the development run',
      ),
    },
    qualityGates: [
      'Isolation and the sandbox stay enabled',
      'Handlers validate their input',
      'Listeners end with their window',
    ],
    relatedGlobs: ['main/**/*.ts', '**/preload/**', 'renderer/**/*.{ts,tsx}'],
  }),
  skill({
    id: 'backend',
    name: 'Backend',
    description: 'Legacy umbrella skill for APIs, services, data flow, and system logic.',
    icon: '⚙',
    category: 'domain',
    tags: ['api', 'services', 'validation', 'legacy'],
    prompts: {
      pm: 'Find out which data and rules the request changes and who depends on them. Split the work into parts that can each be deployed without breaking the callers.',
      developer:
        "Put each rule in the one service that owns it, validate input where it enters, and let failures reach the caller in the project's usual form.",
      reviewer:
        'Verify that the logic sits in the right layer, that partial failures leave consistent data, and that existing callers still get what they rely on.',
      qa: 'Exercise the operation with valid, invalid, repeated and simultaneous requests. Check what was stored, not only what was answered.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The operation does what the request describes, for every kind of caller',
        'Invalid input is refused with a message that helps',
        'A failure halfway leaves no inconsistent data',
        'Existing callers keep working unchanged',
      ),
      techContext:
        'Services share data and rules with other parts of the system. Follow the existing layers for validation, logic and storage.',
      testStrategy: lines(
        'Test the rules directly, with the limits of their input',
        'Test the operation through its public entry, with real storage',
        'Repeat and interrupt requests, and check the stored result',
      ),
    },
    qualityGates: [
      'Input is validated where it enters',
      'Errors are handled, not swallowed',
      'Existing contracts are kept',
    ],
    relatedGlobs: ['src/**/*.{ts,js}', 'server/**', '**/services/**'],
  }),
  skill({
    id: 'backend-api',
    name: 'Backend API',
    description: 'HTTP handlers, contracts, validation, auth, and response semantics.',
    icon: '⇄',
    category: 'domain',
    tags: ['api', 'http', 'validation', 'auth'],
    prompts: {
      pm: 'Find out who calls the interface and what they need to know when it fails. Settle the request, the response and the errors before you plan the parts behind them.',
      developer:
        "Validate every field, check the caller's right to the very object it names, and answer with the correct status and the project's error form. Make repeated requests safe.",
      reviewer:
        'Verify that authentication and authorisation cover each route, that responses leak no internal field, and that the contract stays compatible with current clients.',
      qa: "Exercise each route without a login, with another user's object, with missing and malformed fields, and with the same request sent twice.",
    },
    prefill: {
      acceptanceCriteria: lines(
        'Requests and responses match the documented contract',
        'Callers without the right get a refusal and learn nothing more',
        'Invalid input gets a clear client error, never a server error',
        'Current clients work without a change',
      ),
      techContext:
        'Handlers are reachable by anyone who can send a request, so each one decides for itself whom it serves and what it accepts.',
      testStrategy: lines(
        'Test each route with a right, a wrong and a missing login',
        'Test the limits of every field, and unknown fields',
        'Compare the responses with the documented contract',
      ),
    },
    qualityGates: [
      'Every route checks authorisation',
      'Status codes fit their cause',
      'No breaking change without a new version',
    ],
    relatedGlobs: [
      'src/**/routes/**',
      'src/**/controllers/**',
      'src/**/api/**',
      '**/openapi.{json,yaml,yml}',
    ],
  }),
  skill({
    id: 'backend-data',
    name: 'Backend Data',
    description: 'Schemas, queries, persistence rules, migrations, and data integrity.',
    icon: '🧱',
    category: 'domain',
    tags: ['database', 'schema', 'migration', 'query'],
    prompts: {
      pm: 'Find out what data exists today, how much of it there is and who reads it. Plan schema changes in steps that old and new code can both live with.',
      developer:
        "Change the schema only through the project's migrations, and let constraints keep the data valid. Index new query paths, and keep related writes in one transaction.",
      reviewer:
        'Verify that the migration is safe on live data and can be undone, that queries use an index and do not run once per row, and that no path writes past the rules.',
      qa: 'Exercise the migration on a copy with realistic data, up, down and up again. Compare counts and samples before and after.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'Existing data is kept and valid after the migration',
        'The migration can be undone without loss',
        'New queries stay fast with a realistic amount of data',
        'Related changes are stored together or not at all',
      ),
      techContext:
        'The database outlives every version of the code. During a deployment, the old and the new version use it at the same time.',
      testStrategy: lines(
        'Run the migration both ways on a copy of realistic data',
        'Read the query plan of every new or changed query',
        'Test constraints and transactions with conflicting writes',
      ),
    },
    qualityGates: [
      'Migrations can be undone',
      'New query paths are indexed',
      'Constraints guard the data',
    ],
    relatedGlobs: ['**/migrations/**', '**/*.sql', '**/schema.*', '**/models/**'],
  }),
  skill({
    id: 'node-service',
    name: 'Node Service',
    description: 'Long-running services, jobs, workers, lifecycle, and operational behavior.',
    icon: '◌',
    category: 'platform',
    tags: ['node', 'service', 'worker', 'lifecycle'],
    prompts: {
      pm: 'Find out what starts the service, what it must never lose and how anyone notices that it has stopped. Plan start, shutdown and recovery as parts of their own.',
      developer:
        'Give every timer, connection and child process an owner that ends it. Finish or hand back running work on shutdown, bound every queue and wait, and log what an operator needs.',
      reviewer:
        'Verify that no rejected promise goes unhandled, that retries pause and give up, and that memory, listeners and open files do not grow with time.',
      qa: 'Exercise a start with a missing dependency, a stop in the middle of work, and a restart after a kill. Leave it running under load and watch its memory.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The service starts, stops and restarts without losing accepted work',
        'A missing dependency delays the service but does not crash it for good',
        'Each job has its effect once, even when it is retried',
        'Its log and health check show whether it does its work',
      ),
      techContext:
        'The service runs for weeks without anyone watching. Whatever it starts and does not end adds up.',
      testStrategy: lines(
        'Stop and kill the process during work, then check what it recovers',
        'Take dependencies away and bring them back',
        'Run it under load for a while and compare memory and open handles',
      ),
    },
    qualityGates: [
      'Shutdown is graceful and bounded in time',
      'Retries pause and have a limit',
      'Nothing grows without a bound',
    ],
    relatedGlobs: ['src/**/*.{ts,js,mjs}', '**/workers/**', '**/jobs/**'],
  }),
  skill({
    id: 'marketing-copy',
    name: 'Marketing Copy',
    description: 'Landing-page messaging, positioning, CTA clarity, and conversion-oriented copy.',
    icon: '✎',
    category: 'domain',
    tags: ['copy', 'messaging', 'cta', 'conversion'],
    prompts: {
      pm: 'Find out who reads the page, what they already believe and the one thing they should do next. Break the page down into messages, each with the proof that supports it.',
      developer:
        'Say first what the reader gains, in the words they use themselves. Keep one message to a section and one main action to the page, and make the button say what happens.',
      reviewer:
        'Verify that every claim is true and backed, that the headline carries the point alone, and that nothing is said twice. Cut whatever the reader would skip.',
      qa: 'Read the page as a stranger for five seconds and say what it offers. Follow each call to action to its end, and check the text at every width.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'A new reader can say what is offered and for whom after the first screen',
        'Each claim is backed by a fact, a number or an example',
        'The page has one main action, named by its result',
        'The voice matches the rest of the product',
      ),
      techContext:
        'The copy meets people who have little time and no reason to trust it yet. Only what the product really does may be promised.',
      testStrategy: lines(
        'Ask what the page offers after five seconds of reading',
        'Check each claim against the product',
        'Click every call to action and compare its promise with what follows',
      ),
    },
    qualityGates: ['No claim without proof', 'One main call to action', 'No filler or jargon'],
    relatedGlobs: ['**/*.{md,mdx}', 'src/pages/**', 'content/**'],
  }),
  skill({
    id: 'seo-growth',
    name: 'SEO Growth',
    description:
      'Search intent, metadata, internal linking, information hierarchy, and growth-oriented content structure.',
    icon: '↗',
    category: 'domain',
    tags: ['seo', 'metadata', 'structure', 'content'],
    prompts: {
      pm: 'Find out what people search for when they need this page, and what they hope to find. Plan one page for each intent and the links that lead to it.',
      developer:
        'Give each page its own title, description, canonical address and one main heading, all in the delivered HTML. Order the content by what the searcher asks first, and link related pages with words that say where they lead.',
      reviewer:
        'Verify that titles and descriptions are unique and true, that no two pages compete for one intent, and that no page meant to be found is blocked or orphaned.',
      qa: 'Look at the delivered HTML without scripts, the sitemap and the robots file. Follow the internal links, and check redirects, structured data and loading speed.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'Each page answers one search intent within its first screen',
        'Title, description and canonical address are unique and correct',
        'Each page can be reached by internal links and is in the sitemap',
        'Structured data is valid and matches what the page shows',
      ),
      techContext:
        'Search engines read the delivered HTML and follow its links. Pages written for people who search do better in the long run than pages written for ranking.',
      testStrategy: lines(
        'Inspect the HTML as it is delivered, without running scripts',
        'Validate the structured data and the sitemap',
        'Crawl the site for broken links, redirect chains and repeated titles',
      ),
    },
    qualityGates: [
      'Unique titles and descriptions',
      'No broken internal links',
      'Pages meant to be found can be indexed',
    ],
    relatedGlobs: [
      '**/*.{html,mdx}',
      'src/pages/**',
      'public/{robots.txt,sitemap.xml}',
      'content/**',
    ],
  }),
  skill({
    id: 'bugfix',
    name: 'Bugfix',
    description: 'Fix an existing bug or regression with minimal change scope.',
    icon: '🐛',
    category: 'execution',
    tags: ['regression', 'root-cause', 'minimal-change'],
    prompts: {
      pm: 'Find out how to reproduce the defect, since when it exists and whom it affects. Keep the scope to its cause, and list related problems separately.',
      developer:
        'Reproduce the defect first, with a failing test where that is possible. Find the cause, not only the place where it shows, and change as little as removes it.',
      reviewer:
        'Verify that the change mends the cause, that the new test fails without it, and that nothing unrelated came along. Look for the same mistake in sibling code.',
      qa: 'Repeat the original steps and their close variants, then exercise the features around the change.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The reported steps no longer lead to the defect',
        'The cause is removed, not hidden',
        'A test fails without the fix and passes with it',
        'The behaviour around it is unchanged',
      ),
      testStrategy: lines(
        'Reproduce the defect before the change',
        'Run the new test with and without the fix',
        'Exercise the neighbouring paths through the changed code',
      ),
    },
    qualityGates: ['The root cause is named', 'A regression test exists', 'The change is minimal'],
  }),
  skill({
    id: 'refactor',
    name: 'Refactor',
    description: 'Improve code structure without changing behavior.',
    icon: '♻',
    category: 'execution',
    tags: ['maintainability', 'structure', 'behavior-preserving'],
    prompts: {
      pm: 'Find out what the present structure makes hard and what must stay exactly as it is. Split the work into steps that each leave everything working.',
      developer:
        'Pin the present behaviour down with tests before you move anything. Then go in small steps, each complete, and remove the old form when the new one is in use.',
      reviewer:
        'Verify that behaviour, public names and performance are unchanged, and that the result is simpler to read, not only different. Question each new layer.',
      qa: 'Run the whole test suite and exercise the features that use the changed code. Any difference that a user could notice is a defect.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'Users and callers notice no difference',
        'The problem that led to the work is gone',
        'Nothing of the old structure is left behind',
        'Existing tests pass without a change in what they expect',
      ),
      techContext:
        'The code in question is in use. Its behaviour, odd cases included, may be relied on by others.',
      testStrategy: lines(
        'Cover the present behaviour with tests before the first step',
        'Run all tests after each step',
        'Compare outputs of the old and the new code on real examples',
      ),
    },
    qualityGates: [
      'No change in behaviour',
      'Every step leaves a working state',
      'Less code or clearer code',
    ],
  }),
  skill({
    id: 'testing',
    name: 'Testing',
    description: 'Add or improve automated or manual verification coverage.',
    icon: '🧪',
    category: 'execution',
    tags: ['coverage', 'deterministic', 'validation'],
    prompts: {
      pm: 'Find out which failures would hurt users most and which of them nothing would catch today. Plan tests for those first.',
      developer:
        'Test what a user or a caller notices, not how the code does it. Make each test independent, repeatable and quick, and see it fail once before you trust it.',
      reviewer:
        'Verify that each test can fail for the reason its name gives, that it depends on no clock, order or network, and that it would survive a change of the inner structure.',
      qa: 'Run the new tests alone, together, repeatedly and in another order. Break the covered behaviour on purpose and see whether they notice.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The important paths and their failures are covered',
        'Each test fails when the behaviour it names is broken',
        'The tests give the same result on every run and every machine',
        'A failing test tells what is wrong without a debugger',
      ),
      testStrategy: lines(
        'Break the covered code on purpose and watch the tests fail',
        'Run the suite several times and in a random order',
        'Try by hand what cannot sensibly be automated, and write down the steps',
      ),
    },
    qualityGates: [
      'No test that cannot fail',
      'No dependence on time, order or network',
      'Failures explain themselves',
    ],
  }),
  skill({
    id: 'performance',
    name: 'Performance',
    description: 'Optimize latency, rendering, memory, or resource usage with evidence.',
    icon: '⚡',
    category: 'quality',
    tags: ['latency', 'memory', 'profiling'],
    prompts: {
      pm: 'Find out what is slow, for whom, and how fast it has to be. Put the measurement before the improvements, and plan the largest cost first.',
      developer:
        'Measure before you change anything, and change what the profile shows. Prefer doing less work to doing the same work faster, and keep the code as readable as the gain allows.',
      reviewer:
        'Verify the figures before and after, taken in the same way on realistic data. Check that the result is still correct and that a cache knows when it is stale.',
      qa: 'Exercise the slow path with small, usual and very large data, on a slow device as well. Watch memory over a longer run, and check that results did not change.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The named path reaches its target on realistic data',
        'The gain is shown by measurements before and after',
        'Results are the same as before',
        'Memory use does not grow over a long run',
      ),
      techContext:
        'Guesses about what is slow are usually wrong. Only a profile of the real workload says where the time or the memory goes.',
      testStrategy: lines(
        'Record a baseline with a repeatable measurement',
        'Measure again after each change, under the same conditions',
        'Compare the results of the old and the new version',
      ),
    },
    qualityGates: ['Figures before and after', 'No loss of correctness', 'No unbounded cache'],
  }),
  skill({
    id: 'a11y',
    name: 'Accessibility',
    description:
      'Accessibility semantics, keyboard support, announcements, and inclusive behavior.',
    icon: '♿',
    category: 'quality',
    tags: ['a11y', 'keyboard', 'semantics', 'screen-reader'],
    prompts: {
      pm: 'Find out which tasks people must be able to finish with a keyboard, a screen reader, magnification or reduced motion. Make each of them an acceptance criterion.',
      developer:
        'Use the native element before any ARIA role, name every control, and keep the focus where the user expects it. Announce changes that happen elsewhere on the page.',
      reviewer:
        'Verify names, roles, states and reading order, and that colour, sound or hovering is never the only way to learn something. Check the contrast in every theme.',
      qa: 'Finish the main tasks with the keyboard alone and then with a screen reader. Repeat them at 200 percent text size and with reduced motion.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'Every task can be finished with the keyboard alone',
        'Screen readers speak the name, role and state of each control',
        'Focus is always visible and never gets lost or trapped',
        'Text and controls have enough contrast in every theme',
      ),
      techContext:
        'Aim for level AA of the Web Content Accessibility Guidelines. Automatic checks find less than half of the problems.',
      testStrategy: lines(
        'Go through the main tasks with the keyboard alone',
        'Listen to the changed screens with a screen reader',
        'Run an automatic accessibility check and look into each finding',
      ),
    },
    qualityGates: [
      'Keyboard access is complete',
      'Every control has a name',
      'Contrast meets level AA',
    ],
  }),
  skill({
    id: 'release-safe',
    name: 'Release Safe',
    description: 'Regression control, rollout caution, smoke coverage, and change safety.',
    icon: '🛡',
    category: 'quality',
    tags: ['regression', 'smoke-test', 'release', 'safety'],
    prompts: {
      pm: 'Find out what would hurt most if this release went wrong, and how it would be noticed and undone. Plan the risky part behind a switch or as a step of its own.',
      developer:
        'Keep the change small, compatible with the version in use and easy to turn off. Leave out everything that is not needed now.',
      reviewer:
        'Verify that the change can be rolled back, data included, that old and new versions work side by side, and that failures would show in logs or alerts.',
      qa: 'Run the smoke tests on the build that will ship: start, sign in, the main tasks, update from the previous version. Then exercise what the change touches.',
    },
    prefill: {
      acceptanceCriteria: lines(
        'The main tasks work in the build that will ship',
        "Updating from the previous version keeps the user's data and settings",
        'The change can be turned off or rolled back without loss',
        'A failure would be noticed before users report it',
      ),
      techContext:
        'The change goes to people who rely on the product today. An older version and its data remain in use for a while.',
      testStrategy: lines(
        'Run the smoke tests on the release build',
        'Update from the previous version with real data',
        'Try the way back before it is needed',
      ),
    },
    qualityGates: [
      'Smoke tests pass on the release build',
      'A way back exists and was tried',
      'No unrelated change on board',
    ],
  }),
];
