import { expect, test } from 'vitest';
import { failure, messageOf } from './result';

test('a failure carries its sentence and what the caller adds', () => {
  expect(failure('No such folder.', { errorCode: 'FILE_NOT_FOUND' })).toEqual({
    success: false,
    error: 'No such folder.',
    errorCode: 'FILE_NOT_FOUND',
  });
  expect(messageOf('text')).toBe('text');
});
