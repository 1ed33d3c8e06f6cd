import { type MouseEvent, memo, useState } from 'react';
import { classes } from '../controls/classes';
import { openFileInEditor } from '../windowEvents';
import { createGrowingMarkdown } from './growingMarkdown';
import { openExternalLink, resolveFileLink } from './links';
import './Markdown.css';
import { Block } from './Prose';
import { usePacedText } from './usePacedText';

interface MarkdownProps {
  content: string;
  /** More text follows. */
  streaming?: boolean;
  /** The folder in which the text's links and pictures are looked for. Without it, links to files open nothing. */
  root?: string;
  /** Follows a link to "#…". Without it, such links lead nowhere. */
  onAnchor?: (anchor: string) => void;
  className?: string;
}

/** A text that a model has written. It can be watched while it arrives, at any length and speed. */
export const Markdown = memo((props: MarkdownProps) => {
  const { content, streaming = false, root, onAnchor, className } = props;
  const [growing] = useState(createGrowingMarkdown);
  const blocks = growing.read(usePacedText(content, streaming), streaming);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the links inside are what is clicked
    // biome-ignore lint/a11y/useKeyWithClickEvents: Enter on a link is a click
    <div
      className={classes('prose', className)}
      onClick={(event) => followLink(event, root, onAnchor)}
      // The middle button would open a window.
      onAuxClick={(event) => event.button === 1 && followLink(event, root, onAnchor)}
    >
      {blocks.map((block, index) => (
        <Block
          // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
          key={index}
          block={block}
          root={root}
          depth={0}
          linkVersion={growing.linkVersion()}
          isLast={streaming && index === blocks.length - 1}
        />
      ))}
    </div>
  );
});

function followLink(
  event: MouseEvent<HTMLElement>,
  root: string | undefined,
  onAnchor: MarkdownProps['onAnchor'],
): void {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  const target = link.getAttribute('href') ?? '';
  if (target.startsWith('#')) onAnchor?.(target.slice(1));
  if (!target || target.startsWith('#')) return;
  const path = root === undefined ? undefined : resolveFileLink(target, root);
  if (path) openFileInEditor(path);
  else openExternalLink(target);
}
