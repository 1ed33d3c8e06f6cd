import type { Message } from '../program/startProgram';
import { listOf } from '../told';

/** One of the choices that a session offers: its model, or how long that thinks. */
export const optionOf = (session: Message, category: string): Message | undefined =>
  listOf(session.configOptions).find((option) => option.category === category);
