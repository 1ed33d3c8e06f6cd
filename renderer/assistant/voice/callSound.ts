import { isDictating } from '../../app/sound/dictation';
import { byteRms, fillLevelBands, rms } from '../../app/sound/loudness';
import { openMicrophone } from '../../app/sound/microphone';
import { noSoundText, silenceText } from '../../app/sound/microphoneTexts';
import { PcmPlayer } from '../../app/sound/pcmPlayer';
import { pcm16Base64 } from '../../app/sound/samples';
import { detectBargeIn, initialBargeState } from './bargeIn';

const LEVEL_GAP_MS = 100;
/** Not by animation frames: these pause while the window is hidden, and the user interrupts the answer there, too. */
const LOOK_MS = 16;
const WATCHDOG_MS = 3000;
const PLAYING_SECONDS = 0.05;

interface CallSoundOptions {
  /** Ends everything, also while the user is still being asked for the microphone. */
  readonly signal: AbortSignal;
  readonly isMicMuted: () => boolean;
  /** The host says that the assistant speaks. */
  readonly isSpeaking: () => boolean;
  /** Filled with the loudness of whoever speaks. */
  readonly bands: number[];
  readonly onAudio: (base64: string) => void;
  readonly onLevel: (level: number) => void;
  readonly onSpeechLevel: (level: number) => void;
  /** The user speaks over the answer, which has already stopped. */
  readonly onBargeIn: () => void;
  /** An empty text: the problem is over. */
  readonly onProblem: (text: string) => void;
  readonly onGone: () => void;
}

/** Opens the microphone and the speaker of a call. The player is for what the assistant says. */
export async function openCallSound(options: CallSoundOptions): Promise<PcmPlayer> {
  const { signal, isMicMuted, bands, onAudio, onLevel, onSpeechLevel, onBargeIn } = options;
  let hasHeard = false;
  let peak = 0;
  let levelAt = 0;
  let wasPrivate = false;
  let hasProblem = false;

  function hear(samples: Float32Array) {
    hasHeard = true;
    const level = rms(samples);
    peak = Math.max(peak, level);
    // A wireless microphone can need some seconds until it is heard.
    if (hasProblem && level > 0) tellProblem('');
    const now = performance.now();
    if (now - levelAt > LEVEL_GAP_MS) {
      levelAt = now;
      onLevel(isMicMuted() ? 0 : level);
    }
    const isPrivate = isMicMuted() || isDictating();
    // What was said just before the microphone came back is in this frame, too.
    if (!isPrivate && !wasPrivate) onAudio(pcm16Base64(samples));
    wasPrivate = isPrivate;
  }
  function tellProblem(text: string) {
    hasProblem = text !== '';
    options.onProblem(text);
  }
  const { onGone } = options;
  const { context, source } = await openMicrophone({ signal, onFrame: hear, onGone });

  let answerLevel = 0;
  const player = new PcmPlayer((level) => {
    answerLevel = level;
    onSpeechLevel(level);
  });
  player.prepare();
  const analyser = new AnalyserNode(context, { fftSize: 256, smoothingTimeConstant: 0.7 });
  source.connect(analyser);
  const wave = new Uint8Array(analyser.fftSize);
  const spectrum = new Uint8Array(analyser.frequencyBinCount);

  let barge = initialBargeState;
  let playingSince = 0;
  function look() {
    const now = performance.now();
    const isPlaying = player.pendingSeconds() > PLAYING_SECONDS;
    playingSince = isPlaying ? playingSince || now : 0;
    if (!isMicMuted()) {
      analyser.getByteTimeDomainData(wave);
      const playingMs = isPlaying ? now - playingSince : 0;
      const step = detectBargeIn({ heard: byteRms(wave), out: answerLevel, playingMs, now }, barge);
      barge = step.state;
      if (step.barge) {
        player.stop();
        onBargeIn();
      }
    }
    if (isPlaying || options.isSpeaking()) {
      player.readBands(bands);
    } else if (isMicMuted()) {
      bands.fill(0);
    } else {
      analyser.getByteFrequencyData(spectrum);
      fillLevelBands(spectrum, bands);
    }
  }
  const looks = setInterval(look, LOOK_MS);
  const watchdog = setTimeout(() => {
    if (!hasHeard) tellProblem(noSoundText(context.state));
    else if (peak === 0) tellProblem(silenceText());
  }, WATCHDOG_MS);
  signal.addEventListener('abort', () => {
    clearInterval(looks);
    clearTimeout(watchdog);
    player.dispose();
    bands.fill(0);
  });
  return player;
}
