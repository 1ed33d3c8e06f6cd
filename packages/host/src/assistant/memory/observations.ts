import { appendFileSync, mkdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fieldsOf, messageOf } from '@brenvik/shared-types';
import { errorCodeOf, PRIVATE_FILE, PRIVATE_FOLDER, writeFileWholeSync } from '@brenvik/state';
import type { Turn } from './habits';

/** Habits of two years ago say nothing about today. */
const KEPT_TURNS = 2000;
const LONGEST_FILE = 400_000;
/** Shorter requests are mostly commands, and could be of any language. */
const FEWEST_WORDS = 4;
const SURE = 0.95;

/** The language of a text, "deu", when it can be told. */
async function languageOf(text: string): Promise<string | undefined> {
  const words = text.match(/\p{L}{2,}/gu) ?? [];
  // Some languages are written without spaces.
  if (words.length < FEWEST_WORDS && !/[\p{sc=Han}\p{sc=Hiragana}\p{sc=Thai}]{6}/u.test(text)) {
    return undefined;
  }
  const { default: lande } = await import('lande');
  const [best] = lande(text.slice(0, 1000));
  return best && best[1] >= SURE ? best[0] : undefined;
}

/** When, where and in which language the user speaks with the assistant. Nothing of what they say is kept. */
export function openObservations(stateDir: string) {
  const file = join(stateDir, 'assistant-memory', 'observed.jsonl');

  function turns(): Turn[] {
    let text = '';
    try {
      text = readFileSync(file, 'utf8');
    } catch (error) {
      if (errorCodeOf(error) !== 'ENOENT') throw error;
    }
    return text.split('\n').flatMap((line) => {
      try {
        const { at, project, language } = fieldsOf(JSON.parse(line));
        if (typeof at !== 'number') return [];
        const known = (value: unknown) => (typeof value === 'string' ? value : undefined);
        return [{ at, project: known(project), language: known(language) }];
      } catch {
        return []; // a half line, or one that the user has changed
      }
    });
  }

  async function observe(said: string, project: string | undefined): Promise<void> {
    const at = Date.now();
    const turn: Turn = { at, project, language: await languageOf(said) };
    mkdirSync(dirname(file), { recursive: true, mode: PRIVATE_FOLDER });
    appendFileSync(file, `${JSON.stringify(turn)}\n`, { mode: PRIVATE_FILE });
    if (statSync(file).size < LONGEST_FILE) return;
    const kept = turns().slice(-KEPT_TURNS);
    writeFileWholeSync(
      file,
      `${kept.map((one) => JSON.stringify(one)).join('\n')}\n`,
      PRIVATE_FILE,
    );
  }

  return {
    file,
    turns,
    observe: (said: string, project: string | undefined) =>
      observe(said, project).catch((error) => {
        // The conversation goes on without it.
        console.warn(`[assistant] ${messageOf(error)}`);
      }),
    forget: () => rmSync(file, { force: true }),
  };
}
