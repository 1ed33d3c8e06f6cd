import type { InputField } from '../../agents/hostTool';
import type { ConversationTool } from '../conversation';

interface SetupParts {
  readonly model: string;
  /** An empty name is the model's own voice. */
  readonly voiceName: string;
  readonly instructions: string;
  readonly tools: readonly ConversationTool[];
  /** Goes on with an earlier connection. */
  readonly handle?: string;
}

/** The first message of a call. */
export function liveSetup({ model, voiceName, instructions, tools, handle }: SetupParts) {
  const voiceConfig = { prebuiltVoiceConfig: { voiceName } };
  return {
    setup: {
      model: `models/${model}`,
      generationConfig: {
        responseModalities: ['AUDIO'],
        ...(voiceName && { speechConfig: { voiceConfig } }),
      },
      systemInstruction: { parts: [{ text: instructions }] },
      ...(tools.length > 0 && { tools: [{ functionDeclarations: tools.map(declaration) }] }),
      inputAudioTranscription: {},
      outputAudioTranscription: {},
      // Sound alone fills the model's memory after a quarter of an hour.
      contextWindowCompression: { slidingWindow: {} },
      sessionResumption: handle ? { handle } : {},
    },
  };
}

function declaration({ name, description, input, required, isProposed }: ConversationTool) {
  const hasInput = Object.keys(input).length > 0;
  return {
    name,
    description,
    // The service refuses a record without fields.
    ...(hasInput && { parameters: schemaOf({ type: 'object', properties: input, required }) }),
    // The model would begin to guess while a tool still looks. A proposal may wait for minutes, and the talk goes on.
    ...(!isProposed && { behavior: 'BLOCKING' }),
  };
}

/** The service's own form of a JSON schema. */
function schemaOf({ type, description, enum: choices, ...field }: InputField): object {
  const properties = Object.entries(field.properties ?? {});
  return {
    type: type.toUpperCase(),
    ...(description && { description }),
    ...(choices && { enum: choices }),
    ...(type === 'array' && { items: schemaOf(field.items ?? { type: 'string' }) }),
    ...(properties.length > 0 && {
      properties: Object.fromEntries(properties.map(([name, each]) => [name, schemaOf(each)])),
    }),
    ...(field.required?.length && { required: field.required }),
  };
}
