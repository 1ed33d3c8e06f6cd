const FRONTEND_DESIGN = `# Frontend design

Use this before you build or reshape a screen. The aim is an interface that looks decided, not assembled.

## First, decide

1. Write down who uses the screen, what they came to do and how often. A tool used all day wants density and calm; a page seen once wants one clear message.
2. Look at the product's other screens, its tokens and its components. A design system that exists wins over any idea of yours. Invent only where it is silent.
3. Choose one direction in a sentence ("a quiet ledger: numbers first, one accent colour"). Judge every later choice by that sentence.

## Hierarchy and layout

- One thing on the screen is the most important. Make it so by size, weight or space, and by one of them, not by all three.
- Space groups things better than boxes do. Put less space inside a group than between groups, and draw a border only where space is not enough.
- Take every distance from one scale (4, 8, 12, 16, 24, 32, 48). Align to few lines; a stray edge reads as a mistake.
- Keep running text between 45 and 75 characters a line.

## Type

- Two families at most, three or four sizes, two weights. Differences that can hardly be seen look like errors.
- Line height about 1.5 for text and 1.1 to 1.25 for headings. Use tabular figures where numbers stand in columns.

## Colour

- Neutrals carry the screen. The accent marks what can be done or what is chosen, and nothing else.
- Never let colour alone carry a meaning: add a word, a shape or an icon.
- Check text contrast in the light and in the dark theme: 4.5:1, or 3:1 for large text. A dark theme is drawn anew, not inverted.

## Details that people feel

- Design the empty, loading, error, very long and very short cases with the same care as the full one.
- Every control needs its hover, focus, pressed, disabled and busy state.
- Motion explains where something came from or went: 120 to 250 ms, and none for people who ask for less.
- Labels are verbs that say what happens ("Delete branch"), and errors say what to do next.

## Signs of a page nobody decided on

Everything centred, every section a card, the same radius and shadow on everything, a gradient behind the headline, icons that only decorate, and filler text. Remove until something would be missed.

## Before you hand it over

Look at it, in the running app: at the narrowest and the widest supported width, with real and with extreme content, in both themes. Then squint: what still stands out should be what matters most.
`;

const WEB_INTERFACE_GUIDELINES = `# Web interface guidelines

Use this list while you build web UI, or to check it. Report a miss as file and line, what the user meets, and the fix.

## Structure and names

- Use the element that means it: a button acts, a link goes somewhere, a label names its field, headings go down one level at a time.
- Everything that can be operated has a name that a screen reader speaks. An icon button needs a label; a decorative image has an empty alternative text.
- Use ARIA only where HTML has no element for it, and then with the whole keyboard behaviour of that pattern.
- Tell about changes that happen elsewhere on the page (saved, failed, results loaded) through a live region.

## Keyboard and focus

- Everything works without a mouse, in the order in which it is read. No positive tabindex.
- The focus is always visible (\`:focus-visible\`), and nothing sticky covers it.
- A dialog takes the focus, keeps it, closes on Escape and gives the focus back to what opened it.
- When the focused item is deleted, the focus moves to a neighbour, not to the top of the page.

## Forms

- Each field has a lasting label; a placeholder is an example, not a label.
- Set \`type\`, \`autocomplete\` and \`inputmode\`, and never block pasting.
- Enter submits. The submit button stays enabled until the request starts, then it shows progress and ignores a second click.
- An error stands at its field, says how to mend it and is tied to it (\`aria-describedby\`). After a failed submit the first wrong field gets the focus, and nothing that was typed is lost.
- Warn before unsaved work is thrown away. Prefer undo to a question; ask before what cannot be undone.

## Pointer and touch

- Targets are at least 24 px, on touch screens 44 px, without dead space between a checkbox and its label.
- Nothing depends on hovering alone. What can be dragged can also be moved by keys or a menu.

## Motion and media

- Honour \`prefers-reduced-motion\`. Animate \`transform\` and \`opacity\`, name the properties in a transition, and let the user interrupt it.
- Nothing plays sound or moves for more than five seconds without a way to stop it.

## Layout and content

- It holds at 320 px width, at 200 % text size and at 400 % zoom, without scrolling in two directions.
- Long words, empty values and a thousand rows do not break it: let flex children shrink (\`min-width: 0\`), wrap or cut with a way to read the whole, and virtualise long lists.
- Images and late content have their space reserved, so that nothing jumps.
- Dates, numbers and plurals go through \`Intl\`. Filters, tabs and pages that people may want to share live in the address.

## How to check

Walk the main path once with the keyboard alone. Run an accessibility checker for the mechanical rules; it finds less than half, so read the list above for the rest.
`;

const REACT_BEST_PRACTICES = `# React best practices

Use this while you write or review React or Next.js code. Correct first, then simple, then fast; and measure before you make anything faster.

## State

- Keep the facts and compute the rest while rendering. A second state that follows the first one will one day disagree with it.
- Put state where it is used, and lift it only when two places need it. What belongs in a link (filter, tab, page) belongs in the address.
- Update from the previous value with a function. Never change an object or a list in place.
- To start anew for another item, give the component a \`key\`; do not reset state in an effect.

## Effects

- An effect connects to something outside React: a socket, a timer, a widget. If it only sets state from props or state, it should be a calculation; if it answers a click, it belongs in the handler.
- Every effect undoes what it did. Drop late answers (an abort signal or a flag), or the old item's data shows under the new one's name.
- List all dependencies. If the list makes it run too often, change the code, not the list.

## Data

- Start independent requests together (\`Promise.all\`), and start them as high up as possible. A chain of components that each wait for their parent's data is the most common reason for a slow page.
- Use the project's data library for caching, repeated requests and retries instead of a hand-made effect.
- Handle loading, empty and failed. Put an error boundary around each part that can fail alone.

## Next.js and server components

- Components stay on the server until they need state, effects or browser calls. Put \`'use client'\` on the smallest leaf, and pass it only what it shows: all its props travel to the browser.
- A server action is a public endpoint. Check the login, the right and the input inside each one.
- Know what is cached, and revalidate what a change made stale. Stream slow parts inside \`Suspense\`.
- The first client render must match the server's. Dates, random values and browser-only state come after mounting.

## Rendering cost

- Find the slow part with the React profiler first. Then, in this order: render less (move state down, pass children through), render fewer rows (virtualise), and only then remember values (\`memo\`, \`useMemo\`, \`useCallback\`).
- Do not define a component inside another one: it is new on every render and loses its state.
- Keys are ids of the data, not positions, wherever the list can change.
- Mark an expensive update that may wait with \`startTransition\` or \`useDeferredValue\`, so that typing stays smooth.

## Bundle size

- Load heavy parts (editors, charts, maps) when they are first needed. Import the function, not the whole library.
- Look at the bundle report before and after you add a dependency, and say what it costs.

## Review questions

What happens on a double click, on unmounting in the middle of a request, when the answers arrive in the wrong order, with an empty list, and with ten thousand rows?
`;

const REACT_NATIVE = `# React Native

Use this for React Native and Expo code. Check the project's React Native and Expo versions first: many answers depend on them, and on whether the new architecture is on.

## Before you start

- See whether it is a managed Expo project, one with a development build, or a bare one. Install packages with \`npx expo install\` in Expo projects, so that the versions fit the SDK.
- A package with native code needs a new build of the app; a reload is not enough. Say so in your report.
- Do not edit \`ios/\` or \`android/\` by hand where a prebuild generates them: use the app config or a config plugin.

## Lists

- Use a virtualised list (the project's \`FlashList\`, else \`FlatList\`) for anything that can grow; never map rows inside a \`ScrollView\`.
- Give stable keys, keep rows light and memoised, and pass them plain values, so that one change does not redraw every row.
- Rows of one height get \`getItemLayout\`. Load thumbnails at the size they are shown, through a caching image component.

## Animation and gestures

- Animate on the interface thread: Reanimated shared values and Gesture Handler, or \`useNativeDriver: true\`. State that changes on every frame stutters.
- Animate \`transform\` and \`opacity\`. Respect the system's setting for reduced motion.

## Navigation

- Follow the project's router. Pass ids in route parameters, not objects; the screen reads its own data.
- Test the hardware back button on Android, the back swipe on iOS, and a deep link into a closed app.
- Screens below the top one stay mounted: stop cameras, timers and polling when a screen loses the focus.

## Layout

- Use safe area insets instead of fixed paddings for notches and bars. Keep the focused field above the keyboard on both platforms.
- Text outside a \`Text\` component crashes, and so does \`{count && <Row />}\` when the count is 0. Write \`{count > 0 && <Row />}\`.
- Test with large system text, the smallest phone and right-to-left languages. Give touchables a role and a label.

## Data and storage

- Tokens go into the keychain or keystore (\`expo-secure-store\` or the project's choice), never into async storage. Anything in the bundle can be read by everyone.
- Expect no network: show what is cached, queue what can wait, and retry with growing pauses.
- The system may end the app in the background at any time. Save drafts while they are written.

## Performance

- Judge speed in a release build on a real, cheap phone; development mode says little.
- For a slow start look at what is imported and awaited before the first screen. For dropped frames find out which thread is busy, JavaScript or interface, before you change anything.

## Before you hand it over

Say on which platform, in which kind of build and on which device or simulator you tried it. What ran on one platform only is half verified.
`;

const POSTGRES_BEST_PRACTICES = `# Postgres best practices

Read this before you change anything in a Postgres database. Work on a local or throwaway copy; never run a migration or a destructive statement against a real one.

## Migrations on live data

- Every change is a migration in the project's own tool, small, with a way back. Old and new code run side by side during a deploy, so both must work with the schema.
- Go in steps: add the new column, write to both, fill the old rows in batches, read the new one, and drop the old one in a later release.
- A waiting \`ALTER TABLE\` blocks every query behind it. Set \`lock_timeout\` (for example \`'5s'\`) and try again, rather than wait.
- \`CREATE INDEX CONCURRENTLY\` on tables in use; it cannot run inside a transaction, and a failed one leaves an invalid index to drop.
- Add a foreign key or check as \`NOT VALID\`, then \`VALIDATE CONSTRAINT\` in its own step. For \`SET NOT NULL\` on a large table, validate a \`CHECK (column IS NOT NULL)\` first.
- A constant default is cheap to add; a volatile one (\`gen_random_uuid()\`) or a changed column type can rewrite the whole table.

## Schema

- \`bigint generated always as identity\` or time-ordered UUIDs for keys, \`timestamptz\` for moments, \`numeric\` or whole cents for money, \`text\` with a check instead of \`varchar(n)\`.
- Let the database keep the data true: \`NOT NULL\`, \`UNIQUE\`, foreign keys, checks. Code forgets; constraints do not.
- Use \`jsonb\` for data whose form is not yours. What you filter or join by is a column.

## Indexes

- Postgres does not index the referencing side of a foreign key. Add that index, or deletes and joins scan the table.
- In an index over several columns, put those compared by \`=\` first, then the one for the range or the order.
- A partial index (\`WHERE deleted_at IS NULL\`) suits queries that always carry the condition; a lookup by \`lower(email)\` needs an index on that expression; \`jsonb\` containment and text search need GIN.
- Every index slows writes. Look in \`pg_stat_user_indexes\` for unused ones before you add another.

## Queries

- Read \`EXPLAIN (ANALYZE, BUFFERS)\` with realistic data. Look for scans of large tables, estimates that are far from the real row counts, and sorts that spill to disk. \`ANALYZE\` runs the statement: wrap writes in a transaction and roll it back.
- Always pass values as parameters. Name the columns you need. Replace a query per row by one join or \`= ANY($1)\`.
- Page by the last key seen (\`WHERE (created_at, id) < ($1, $2)\`), not by a growing \`OFFSET\`.
- \`NOT IN\` with a null in the list finds nothing; use \`NOT EXISTS\`.
- Keep transactions short, with no network call inside. Lock rows in one fixed order; take jobs from a queue with \`FOR UPDATE SKIP LOCKED\`; do "insert or update" with \`ON CONFLICT\`.

## Row-level security

- Enable it on every table that clients can reach, with a policy for each operation. \`USING\` decides which rows are seen, \`WITH CHECK\` which may be written; an update needs both.
- The owner of a table and roles with \`BYPASSRLS\` skip the policies. Test as the role that the app uses. Views run with their owner's rights unless they are \`security_invoker\`.
- Index the columns that policies compare, and wrap a function call as \`(select current_user_id())\`, so that it runs once for the query and not once for each row.
- A \`SECURITY DEFINER\` function sets its own \`search_path\` and checks its caller.

## Before you hand it over

Run the migration up, down and up again on a copy with realistic data. Report the locks it takes, how long it ran and the plan of every new query.
`;

const SECURITY_AUDIT = `# Security attack classes

Use this to hunt for vulnerabilities. First map the system: who can send it something, what it protects, and where it decides who may do what. Then pick the classes below that fit what you saw, and read only those.

| the system has | read |
|---|---|
| accounts, roles, tenants | Access control, Sessions and tokens |
| SQL, shell commands, templates, search filters | Injection |
| pages that show other people's content | Script in pages, Requests from other sites |
| addresses that it fetches | Server-side requests |
| uploads, archives, file names from outside | Files and paths |
| stored or received objects, XML, YAML | Parsing |
| money, quotas, coupons, one-time steps | Races and business rules |
| a language model with tools | Model input |
| a desktop or mobile shell | Local bridges |

## Access control

Take each operation that names an object by id. Is the id checked against the caller, in the query itself, on reading, writing, listing, exporting and deleting alike? Look at the sibling routes: older versions, bulk calls, exports, sockets, background jobs, GraphQL fields. Can a caller set \`role\`, \`owner\` or \`tenant\` because the whole body is stored? Proof: the request of a lesser user that reads or changes another's object.

## Sessions and tokens

Are signature, algorithm, issuer, audience and expiry of a token all checked? Does a reset or invitation link end after one use, and can its target be changed? Does a sign-in flow check \`state\` and compare redirect addresses exactly? Do sessions end with a password change? Are secrets compared in constant time, and are guesses limited?

## Injection

Follow every outside text into queries, commands, templates, headers and log lines. Parameters protect values, not column names, sort orders or raw fragments. A list of arguments avoids the shell, but a value that begins with "-" is still an option. User text compiled as a template is code.

## Script in pages

Search for raw HTML sinks (\`innerHTML\`, \`dangerouslySetInnerHTML\`, unescaped template output), links that accept \`javascript:\`, and Markdown or SVG shown without a sanitiser. Check that cleaning happens last: text that is decoded or joined afterwards is dirty again.

## Requests from other sites

For requests that change something and rely on cookies: is there a token, a \`SameSite\` cookie or an origin check? Does CORS reflect any origin with credentials? Do web sockets, and servers on the loopback address, check \`Origin\` and \`Host\`?

## Server-side requests

Where the server fetches an address from outside (webhooks, previews, imports, image proxies): can it reach loopback, private ranges or the cloud's metadata service? Consider redirects, IPv6, odd number forms, and a name that resolves differently the second time. The check must hold for the address that is really connected to.

## Files and paths

Join, resolve, then compare with the allowed folder including its separator; links inside it can still lead out. Archives carry \`../\` and links. Uploads: who chooses name, type and place, and does the server ever run or serve them as pages?

## Parsing

Formats that build objects (native serialisation, unsafe YAML) run code when outside input reaches them. XML needs external entities off. Merging outside keys into objects can change prototypes. Two parsers that read one message differently let it past the check of the first.

## Races and business rules

Find "check, then act" on balances, limits, stock and single-use codes. What happens when two requests arrive together? Are negative, huge, fractional and repeated amounts refused? Can a step be skipped by calling the next one directly?

## Model input

Anything a model reads can instruct it: pages, files, tickets, tool results. Which tools could such a text reach, with whose rights, and does a person confirm what cannot be undone? Can secrets leave through an address or an image that the model writes?

## Local bridges

Which calls can a page reach, and which pages can reach them? Check that remote content has no system access, that every call validates its sender and input, and that custom link schemes and update feeds cannot be fed by others.

## For each candidate

Write down the chain: who, with which input, past which control, reaches what. Search for the control that would stop it (middleware, framework defaults, database policies) before you report. Without the whole chain it is a lead to validate. End with the smallest fix at the source and a test that fails without it.
`;

const FFMPEG = `# Video with ffmpeg

Use this to inspect, cut, join, reframe or export video and audio. Never write over a source: every output is a new file, and \`-n\` makes ffmpeg refuse to replace one.

## Inspect first

\`\`\`sh
ffprobe -v error -show_entries format=duration,size:stream=index,codec_type,codec_name,width,height,avg_frame_rate,sample_rate,channels -of json input.mp4
\`\`\`

Note the length, size, frame rate and number of audio tracks. Phone videos may carry a rotation, and screen recordings a varying frame rate; add \`-r 30\` when you export those.

## Cut

\`\`\`sh
# exact to the frame, encodes again
ffmpeg -n -ss 00:01:05 -i input.mp4 -t 20 -c:v libx264 -crf 18 -preset medium -c:a aac -b:a 192k cut.mp4
# instant and without loss, but starts at the key frame before the time
ffmpeg -n -ss 00:01:05 -i input.mp4 -t 20 -c copy -avoid_negative_ts make_zero cut.mp4
\`\`\`

## Join

Files with the same codecs, size and rate: list them in \`list.txt\`, one \`file 'part1.mp4'\` a line.

\`\`\`sh
ffmpeg -n -f concat -safe 0 -i list.txt -c copy joined.mp4
\`\`\`

Files that differ must first be made alike:

\`\`\`sh
ffmpeg -n -i a.mp4 -i b.mp4 -filter_complex "[0:v]scale=1920:1080:force_original_aspect_ratio=decrease,pad=1920:1080:-1:-1,setsar=1,fps=30[v0];[1:v]scale=1920:1080:force_original_aspect_ratio=decrease,pad=1920:1080:-1:-1,setsar=1,fps=30[v1];[0:a]aresample=48000[a0];[1:a]aresample=48000[a1];[v0][a0][v1][a1]concat=n=2:v=1:a=1[v][a]" -map "[v]" -map "[a]" joined.mp4
\`\`\`

## Reframe

- Landscape to 9:16, centre kept: \`-vf "crop=ih*9/16:ih,scale=1080:1920"\`. Move the window with \`crop=w:h:x:y\` when the subject is not in the middle.
- Whole picture on a blurred background: \`-filter_complex "[0:v]split[a][b];[a]scale=1080:1920:force_original_aspect_ratio=increase,crop=1080:1920,boxblur=20[bg];[b]scale=1080:-2[fg];[bg][fg]overlay=(W-w)/2:(H-h)/2"\`

## Sound

- Even loudness for the web: \`-af loudnorm=I=-16:TP=-1.5:LRA=11 -ar 48000\`. Measure with \`-af volumedetect -f null -\`; a maximum of 0 dB hints at clipping.
- Fades: \`-af "afade=t=in:d=0.5,afade=t=out:st=19.5:d=0.5"\`. Take the sound out with \`-vn -c:a copy sound.m4a\`.

## Captions

- Burned in: \`-vf "subtitles=captions.srt"\`. As a track that can be switched off: \`-i captions.srt -c copy -c:s mov_text\`.

## Export

\`\`\`sh
ffmpeg -n -i input.mov -c:v libx264 -crf 20 -preset slow -pix_fmt yuv420p -c:a aac -b:a 192k -movflags +faststart output.mp4
\`\`\`

\`yuv420p\` makes it play everywhere, \`+faststart\` lets it start before it is loaded. H.264 needs even sizes: \`scale=1280:-2\`. For a size limit, the video rate in kbit/s is about megabytes × 8000 / seconds, less the audio rate; encode in two passes (\`-pass 1\`, \`-pass 2\`).

## Check the result

Probe the output as you did the input, compare the lengths, and look at frames from the start, each cut and the end:

\`\`\`sh
ffmpeg -n -ss 5 -i output.mp4 -frames:v 1 frame.png
ffmpeg -v error -i output.mp4 -f null -
\`\`\`

The second command decodes everything and prints only faults. Report the exact command, the length and the size of each output.
`;

/** The text that an agent reads when it uses a skill of the company's catalogue, by skill id. */
export const SKILL_GUIDES: Readonly<Record<string, string>> = {
  'frontend-design': FRONTEND_DESIGN,
  'web-interface-guidelines': WEB_INTERFACE_GUIDELINES,
  'react-best-practices': REACT_BEST_PRACTICES,
  'react-native': REACT_NATIVE,
  'postgres-best-practices': POSTGRES_BEST_PRACTICES,
  'security-audit': SECURITY_AUDIT,
  ffmpeg: FFMPEG,
};
