import { Button } from '../controls/Button';
import { Counts } from '../controls/Counts';
import { Lamp } from '../controls/Dot';
import { FileIcon } from '../controls/FileIcon';
import { Icon } from '../controls/Icon';
import { Row } from '../controls/Row';
import { Section, Show } from './Section';

/** What has no component, only classes: features fill it with their own structure. */
export const Work = () => (
  <Section title="The work itself">
    <Show about="Diff: the sign carries the meaning, the tint repeats it">
      <section className="diff gallery-wide" aria-label="Changes to tides.ts" style={{ gap: 0 }}>
        <div className="diff-hunk">
          @@ 41,6 @@ export function nextTide
          <Button kind="quiet" small>
            Stage hunk
          </Button>
        </div>
        <div className="diff-row">
          <b>41</b>
          <b>41</b>
          <i /> const today = startOfDay(now, station.zone);
        </div>
        <div className="diff-row" data-kind="removed">
          <b>42</b>
          <b />
          <i>−</i> return tides.find((tide) =&gt; tide.at &gt; today);
        </div>
        <div className="diff-row" data-kind="added" data-picked>
          <b />
          <b>42</b>
          <i>+</i> return tides.find((tide) =&gt; tide.at &gt; now);
        </div>
      </section>
    </Show>
    <Show about="Code block and terminal">
      <figure className="code-block gallery-wide" style={{ gap: 0 }}>
        <figcaption>
          ts
          <Button kind="quiet" small>
            Copy
          </Button>
        </figcaption>
        <pre>
          <span className="magenta">const</span> week = tides.slice(
          <span className="yellow">0</span>, <span className="yellow">7</span>);
        </pre>
      </figure>
      <div className="terminal gallery-wide">
        <span>
          <span className="green">❯</span> npm test <s>18 files</s>{' '}
          <span className="green">18 passed</span> <i className="cursor" />
        </span>
      </div>
    </Show>
    <Show about="Conversation: the person in a bubble, the agent in plain text under its trace">
      <div className="gallery-wide">
        <div className="bubble">Keep the last week readable without a connection.</div>
        <div className="trace">
          <header>
            <button type="button" aria-expanded>
              Worked for 12s
              <Icon name="right" className="caret" />
            </button>
          </header>
          <ul>
            <li className="step">
              <Icon name="check" />
              <b>Read</b>
              <code>src/tides.ts</code>
            </li>
          </ul>
        </div>
        <div className="prose">
          <p>
            Each station keeps <strong>seven days</strong> in <code>store.ts</code>.
          </p>
        </div>
      </div>
    </Show>
    <Show about="Card: the lamp's edge says that it waits for you">
      <section
        className="card card-you gallery-wide"
        aria-label="Keep changes to 2 files?"
        style={{ gap: 0 }}
      >
        <header>
          <Lamp />
          <h3>Keep changes to 2 files?</h3>
          <span className="label">offline-week</span>
        </header>
        <div className="card-body">
          <Row
            lead={<FileIcon name="tides.ts" />}
            title="tides.ts"
            note="src"
            end={<Counts added={40} removed={6} />}
            onClick={() => {}}
          />
        </div>
        <footer>
          <p>Already in your project. Reject puts every file back as it was.</p>
          <Button kind="quiet">Reject</Button>
          <Button kind="primary">Keep changes</Button>
        </footer>
      </section>
    </Show>
  </Section>
);
