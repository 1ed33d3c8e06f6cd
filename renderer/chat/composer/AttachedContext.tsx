/*
 * Shows what a chat's draft carries besides its text, and lets the user take each item out again.
 * The chips and the image list read their parts of the same draft, and a removal writes a
 * shortened list back with `changeChatDraft`, so nothing is held in the components themselves.
 * `Images` also has `attachmentState` judge the attachments for the current provider, and shows
 * one warning below them.
 */
import type { ReactNode } from 'react';
import { FileIcon } from '../../app/controls/FileIcon';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { basename } from '../../app/format';
import { useStorePart } from '../../app/store';
import { changeChatDraft, chatDraft } from '../runtime/chatDrafts';
import { attachmentState, formatAttachmentSize } from './attachments';

/**
 * The provider is needed because support for an attachment is judged against it: another provider
 * can change a note or block sending while the draft stays the same.
 */
interface AttachedContextProps {
  chatId: string;
  providerId: string;
  /** What went wrong with the last files. */
  fault: string | undefined;
}

/** What goes out with the message: texts, terminals, files and images. */
export function AttachedContext({ chatId, providerId, fault }: AttachedContextProps) {
  const draft = chatDraft(chatId);
  // Removals filter these lists as last rendered and replace the whole part in the draft. Pasted
  // texts are matched by id, terminals by object identity and references by their path.
  const pasted = useStorePart(draft, (prepared) => prepared.pasted);
  const terminals = useStorePart(draft, (prepared) => prepared.terminals);
  // The note of a reference is its folder: `src/tides.ts` gives `src`. For `notes.md` the search
  // for a slash yields -1, which `Math.max` lifts to 0, so the note is empty. Without that,
  // `slice(0, -1)` would show `notes.m`.
  const references = useStorePart(draft, (prepared) => prepared.references);
  return (
    <>
      {pasted.length + terminals.length + references.length > 0 && (
        <ul className="composer-context" aria-label="Attached context">
          {pasted.map((one) => (
            <ContextChip
              key={one.id}
              title={`${one.text.slice(0, 300)}…`}
              icon={<Icon name="file" />}
              name="Pasted text"
              note={formatAttachmentSize(one.text.length)}
              removal="Remove pasted text"
              onRemove={() =>
                changeChatDraft(chatId, { pasted: pasted.filter(({ id }) => id !== one.id) })
              }
            />
          ))}
          {terminals.map((terminal) => (
            <ContextChip
              key={terminal.id}
              title={`Terminal “${terminal.title}” — snapshotted when you send`}
              icon={<Icon name="terminal" />}
              name={terminal.title}
              note="terminal"
              removal={`Remove terminal ${terminal.title}`}
              onRemove={() =>
                changeChatDraft(chatId, { terminals: terminals.filter((one) => one !== terminal) })
              }
            />
          ))}
          {references.map((path) => (
            <ContextChip
              key={path}
              title={path}
              icon={<FileIcon name={basename(path)} />}
              name={basename(path)}
              note={path.slice(0, Math.max(0, path.lastIndexOf('/')))}
              removal={`Remove ${path}`}
              onRemove={() =>
                changeChatDraft(chatId, { references: references.filter((one) => one !== path) })
              }
            />
          ))}
        </ul>
      )}
      <Images {...{ chatId, providerId, fault }} />
    </>
  );
}

/**
 * `title` is the tooltip of the whole chip. `removal` is the label of a button that shows just an
 * icon, so it should say which item goes.
 */
interface ContextChipProps {
  title: string;
  icon: ReactNode;
  name: string;
  note: string;
  removal: string;
  onRemove: () => void;
}

/**
 * An empty `note` is left out altogether, as for a file at the top of the project.
 */
const ContextChip = ({ title, icon, name, note, removal, onRemove }: ContextChipProps) => (
  <li className="chip" title={title}>
    {icon}
    <span className="cut">{name}</span>
    {note && <small className="cut">{note}</small>}
    <IconButton icon="close" label={removal} small onClick={onRemove} />
  </li>
);

function Images({ chatId, providerId, fault }: AttachedContextProps) {
  const attachments = useStorePart(chatDraft(chatId), (prepared) => prepared.attachments);
  const { items, blockingMessage } = attachmentState(attachments, providerId);
  // A fault with the last files hides the blocking message until the parent clears it, as there is
  // room for one warning.
  const warning = fault ?? blockingMessage;
  return (
    <>
      {items.length > 0 && (
        <ul className="composer-images" aria-label="Attachments ready to send">
          {items.map(({ item, state, issue }) => {
            const { id, name } = item;
            // Not every kind of item has a size. Without one, a ready item is noted as `Image` and
            // its tooltip is the bare name.
            const size = 'size' in item ? formatAttachmentSize(item.size) : undefined;
            // Built for each item because the note for `ready` depends on its size: 2048 bytes
            // read `2 KB`.
            const note = {
              reading: 'Reading…',
              unsupported: 'Not supported by this model',
              failed: 'Could not be read',
              ready: size ?? 'Image',
            }[state];
            // An issue takes the place of name and size in the tooltip. The sign shown without a
            // preview is hidden from screen readers, since the note says the same in words.
            // Removal compares by identity, so `attachmentState` has to pass on the draft's own
            // objects as `item`.
            return (
              <li key={id} title={issue ?? (size ? `${name} · ${size}` : name)}>
                {'previewUrl' in item ? (
                  <img src={item.previewUrl} alt="" />
                ) : (
                  <span className="composer-no-image" aria-hidden="true">
                    {state === 'reading' ? '…' : '!'}
                  </span>
                )}
                <span className="composer-image-name">
                  <span className="cut">{name}</span>
                  <small className="cut" data-tone={issue ? 'warn' : undefined}>
                    {note}
                  </small>
                </span>
                <IconButton
                  icon="close"
                  label={`Remove ${name}`}
                  small
                  onClick={() =>
                    changeChatDraft(chatId, {
                      attachments: attachments.filter((one) => one !== item),
                    })
                  }
                />
              </li>
            );
          })}
        </ul>
      )}
      {warning && (
        <p className="composer-note" role="alert" data-tone="warn">
          {warning}
        </p>
      )}
    </>
  );
}
