import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { counted } from '../../app/format';

const LONGEST = 8000;
const FIRST_PART = 2000;

/** What the user wrote. Of a pasted log, the thread shows the beginning. */
export function SentText({ text }: { text: string }) {
  const [isWhole, setWhole] = useState(false);
  if (text.length <= LONGEST) return text;
  const lines = text.split('\n').length;
  return (
    <>
      {isWhole ? text : `${text.slice(0, FIRST_PART).trimEnd()}…`}
      <Button small kind="quiet" className="turn-more" onClick={() => setWhole(!isWhole)}>
        {isWhole ? 'Show less' : `Show all (${counted(lines, 'line')})`}
      </Button>
    </>
  );
}
