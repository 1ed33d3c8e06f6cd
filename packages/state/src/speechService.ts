const { env } = process;

/** The speech models, which the user pays with a key of their own. Tests and local servers have other addresses. */
export const SPEECH = {
  address: (env.BRENVIK_SPEECH_URL || 'https://generativelanguage.googleapis.com').replace(
    /\/+$/,
    '',
  ),
  liveModel: env.BRENVIK_LIVE_MODEL || 'gemini-3.8-live',
  dictationModel: env.BRENVIK_DICTATION_MODEL || 'gemini-2.5-flash',
  sampleModel: env.BRENVIK_VOICE_SAMPLE_MODEL || 'gemini-3.8-flash-lite-tts',
} as const;
