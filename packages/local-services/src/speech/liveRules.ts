/*
 * Checks a client's message against the fields and rules of the live service and gives the reason
 * to close the call, or undefined when there is nothing to object to. Names are checked first,
 * then the order and shape of the messages, then the setup with its tools, whose schemas are
 * walked recursively. The first complaint found is the one returned.
 */
import { type Fields, fieldsOf, textOf } from '@brenvik/shared-types';

/** The fields that the service knows in each message. */
const FIELDS = {
  setup: [
    ...['model', 'generationConfig', 'systemInstruction', 'tools', 'realtimeInputConfig'],
    ...['sessionResumption', 'contextWindowCompression', 'inputAudioTranscription'],
    ...['outputAudioTranscription', 'proactivity', 'historyConfig', 'safetySettings', 'labels'],
  ],
  clientContent: ['turns', 'turnComplete'],
  realtimeInput: ['audio', 'audioStreamEnd', 'video', 'text', 'activityStart', 'activityEnd'],
  toolResponse: ['functionResponses'],
} as const;

const INVALID = 'Request contains an invalid argument.';

/** What the service closes a call for, as far as it is known. */
export function complaintAbout(message: Fields, isFirst: boolean): string | undefined {
  for (const name of Object.keys(message)) if (!(name in FIELDS)) return unknownName(name);
  for (const [path, known] of Object.entries(FIELDS)) {
    const strange = Object.keys(fieldsOf(message[path])).find(
      (name) => !(known as readonly string[]).includes(name),
    );
    if (strange) return unknownName(strange, path);
  }
  // `in` binds tighter than `!==`: a setup has to come first and may not come again. An empty
  // message, or one with two kinds at once, is refused too.
  if (isFirst !== 'setup' in message || Object.keys(message).length !== 1) return INVALID;
  if (Object.keys(fieldsOf(message.realtimeInput)).length > 1) return INVALID;

  // Other messages have no setup, so the checks below find nothing in them.
  const { model, generationConfig, tools } = fieldsOf(message.setup);
  const { responseModalities, thinkingConfig } = fieldsOf(generationConfig);
  if (thinkingConfig && textOf(model)?.includes('3.8-live')) {
    return 'Thinking level is not supported for this model';
  }
  if (Array.isArray(responseModalities) && responseModalities.includes('TEXT')) return INVALID;
  return declaredTools(tools).map(complaintAboutTool).find(Boolean);
}

const unknownName = (name: string, path?: string) =>
  `Invalid JSON payload received. Unknown name "${name}"${path ? ` at '${path}'` : ''}: Cannot find field.`;

export function declaredTools(tools: unknown): readonly Fields[] {
  const list = Array.isArray(tools) ? tools : [];
  // One tool may hold several declarations; an entry without any adds none.
  return list.flatMap((tool) => fieldsOf(tool).functionDeclarations ?? []).map(fieldsOf);
}

function complaintAboutTool({ name, parameters }: Fields): string | undefined {
  // One letter or underscore and up to 63 more characters, so 64 at most. A missing name fails as
  // an empty one does.
  if (!/^[a-zA-Z_][\w.-]{0,63}$/.test(textOf(name) ?? ''))
    return `Invalid function name "${name}".`;
  return parameters === undefined ? undefined : complaintAboutSchema(fieldsOf(parameters));
}

const TYPES = ['STRING', 'NUMBER', 'INTEGER', 'BOOLEAN', 'ARRAY', 'OBJECT'];
const SCHEMA = ['type', 'description', 'enum', 'format', 'items', 'properties', 'required'];

function complaintAboutSchema(schema: Fields): string | undefined {
  const strange = Object.keys(schema).find((name) => !SCHEMA.includes(name));
  if (strange) return unknownName(strange, 'parameters');
  // Types are written in capitals: "string" is refused, and so is a schema without a type, at
  // every depth.
  if (!TYPES.includes(String(schema.type))) return `Invalid value at 'type': "${schema.type}"`;
  if (schema.type === 'ARRAY' && !schema.items) return 'items: missing field.';
  const inner = [
    ...Object.values(fieldsOf(schema.properties)),
    ...(schema.items ? [schema.items] : []),
  ];
  return inner.map((each) => complaintAboutSchema(fieldsOf(each))).find(Boolean);
}
