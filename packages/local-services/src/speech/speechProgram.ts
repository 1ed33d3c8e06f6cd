// Speech models on this computer, for calls, dictation and voice samples without an account.
//
//   npx tsx packages/local-services/src/speech/speechProgram.ts script.json 5194    prints its address
//   npx tsx packages/local-services/src/speech/speechProgram.ts --wav mic.wav "Open the log."
//                                                         a sound file for Chromium's fake microphone
//
// `npm run dev -- --chat-agent` starts it on port 5194 and gives the app the key "made-up". It understands no speech:
// every turn of the user gets the next answer of the script. Steer it while a call goes on:
//
//   steer() { curl -s -d "$1" http://127.0.0.1:5194/steer; }
//   steer '{"answers":[{"heard":"Open the log.","say":"Here it is.","delay":2000}]}'
//   steer '{"answers":[{"say":"Let me look.","tools":[{"name":"read_log","args":{}}]},{"say":"No errors."}]}'
//   steer '{"now":{"interrupted":true}}'       also "goAway":"10s", "close":[1011,"You exceeded your quota."], "cut":true
//   steer '{"setup":{"delay":3000}}'           also "status":429 or "close":[1008,"…"]: how the next call starts
//   steer '{"clips":["git status",{"status":429}]}'                                     what dictation hears
//   steer '{"key":"another"}'                  from now on the app has a wrong key
//
// `speechScript.ts` lists all that a script can say.

import { readFileSync, writeFileSync } from 'node:fs';
import { fieldsOf } from '@brenvik/shared-types';
import { startSpeechService } from './speechService';
import { speechSound, wavFile } from './speechSound';

const [first = '', second, third = ''] = process.argv.slice(2);

if (first === '--wav' && second) {
  const rate = 48_000;
  const quiet = (seconds: number) => Buffer.alloc(seconds * rate * 2);
  // Chromium repeats the end of the file for ever, so it must be silent.
  const sound = [quiet(1), speechSound(third, { rate, words: true }), quiet(2)];
  writeFileSync(second, wavFile(Buffer.concat(sound), rate));
} else {
  const script = first ? fieldsOf(JSON.parse(readFileSync(first, 'utf8'))) : {};
  console.log((await startSpeechService(script, Number(second ?? 0))).address);
}
