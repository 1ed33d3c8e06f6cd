import { failure } from '@brenvik/shared-types';
import type { GitBytes } from '../git/runGit';
import { readContentName } from './contentName';
import type { Store } from './store';

/** The bytes of a file as a snapshot holds them. */
export async function readContent(store: Store, content: string): Promise<GitBytes> {
  const file = readContentName(content);
  if (!file) return failure('This is no content of a snapshot.');
  return store.git(['cat-file', 'blob', file.hash]);
}
