/*
 * Loads QA's latest screenshots and shows them as numbered buttons, one of which can be opened
 * large. The effect asks the bridge for each file, and each answer lands in `pictures` on its own,
 * so pictures appear as they arrive. Rendering reads three states from that record: no entry yet,
 * an address, or null for a picture that is gone.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { hqBridge } from '../store/hqState';

const MOST_SHOWN = 12;

function labelOf(file: string): string {
  if (file.endsWith('-open.png')) return 'Opened';
  return file.endsWith('-look.png') ? 'Looked' : 'Screenshot';
}

/** By file: the address of the picture, or null for one that is gone. Without an entry, it is still on its way. */
type Pictures = Readonly<Record<string, string | null>>;

/** What QA has seen in the running app. */
export function QaScreenshots({ files }: { files: readonly string[] }) {
  const shown = files.slice(-MOST_SHOWN);
  // A string compares by value, so a new array with the same files does not start the effect
  // again.
  const names = shown.join('\n');
  const [pictures, setPictures] = useState<Pictures>({});
  const [large, setLarge] = useState<string>();

  // As an effect event it reads the latest `pictures` without making the effect depend on them.
  // Otherwise each answer would restart the loading.
  const load = useEffectEvent((file: string, signal: AbortSignal) => {
    // Null counts as an answer too, so a missing picture is not asked for again.
    if (pictures[file] !== undefined) return;
    const answer = (url: string | null) => {
      // Answers come in separately, so each one adds to the newest record. One from an ended visit
      // is dropped, and the next visit asks again because the file still has no entry.
      if (!signal.aborted) setPictures((before) => ({ ...before, [file]: url }));
    };
    hqBridge()
      ?.shot?.(file)
      .then((shot) => answer(shot?.url ?? null))
      .catch(() => answer(null));
  });
  useEffect(() => {
    const visit = new AbortController();
    for (const file of names.split('\n')) load(file, visit.signal);
    return () => visit.abort();
  }, [names]);

  // A picture still on its way is undefined, not null, so this text waits until each one is known
  // to be gone.
  if (shown.every((file) => pictures[file] === null))
    return <p className="soft">QA's screenshots are no longer on this machine.</p>;
  const largeUrl = large && pictures[large];
  // Counts within the shown files, not within all of them. With 15 files, the fourth is number 1.
  const titleOf = (file: string) => `${shown.indexOf(file) + 1}. ${labelOf(file)}`;
  return (
    <div className="qa-shots">
      <ul aria-label="What QA saw">
        {shown.map((file, index) => {
          const url = pictures[file];
          // Leaves a gap in the numbers: if the second picture is gone, the others keep 1 and 3.
          if (url === null) return null;
          return (
            <li key={file}>
              <button
                type="button"
                title={titleOf(file)}
                aria-label={titleOf(file)}
                aria-pressed={file === large}
                onClick={(event) => {
                  // The click must not also trigger a handler on an element around the pictures.
                  event.stopPropagation();
                  setLarge(file === large ? undefined : file);
                }}
              >
                {url && <img src={url} alt="" draggable={false} />}
                <span aria-hidden="true">{index + 1}</span>
              </button>
            </li>
          );
        })}
      </ul>
      {large && largeUrl && (
        <button
          type="button"
          className="qa-shots-large"
          onClick={(event) => {
            event.stopPropagation();
            setLarge(undefined);
          }}
        >
          <img src={largeUrl} alt={`${titleOf(large)}, large`} draggable={false} />
        </button>
      )}
    </div>
  );
}
