import { resolve } from 'node:path';
import { isInFolder } from '../agents/mayAct';
import { readPlainFile } from '../files/readPlainFile';

/**
 * A text of a project, for the people of the company. It goes to models, so a link in a project that somebody else has
 * written must not take the user's keys along.
 */
export async function readProjectText(
  folder: string,
  path: string,
  mostBytes: number,
): Promise<string> {
  if (!(await isInFolder(folder, path))) throw new Error(`"${path}" leads out of the project.`);
  return (await readPlainFile(resolve(folder, path), mostBytes)).toString();
}
