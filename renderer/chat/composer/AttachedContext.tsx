import { FileIcon } from '../../app/controls/FileIcon';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { basename } from '../../app/format';
import { useStorePart } from '../../app/store';
import { changeChatDraft, chatDraft } from '../runtime/chatDrafts';
import { attachmentState, formatAttachmentSize } from './attachments';

interface AttachedContextProps {
  chatId: string;
  providerId: string;
  /** What went wrong with the last files. */
  fault: string | undefined;
}

/** What goes out with the message: terminals, files and images. */
export function AttachedContext({ chatId, providerId, fault }: AttachedContextProps) {
  const draft = chatDraft(chatId);
  const terminals = useStorePart(draft, (prepared) => prepared.terminals);
  const references = useStorePart(draft, (prepared) => prepared.references);
  return (
    <>
      {terminals.length + references.length > 0 && (
        <ul className="composer-context" aria-label="Attached context">
          {terminals.map(({ id, title }) => (
            <li key={id} className="chip" title={`Terminal “${title}” — snapshotted when you send`}>
              <Icon name="terminal" />
              <span className="cut">{title}</span>
              <small className="cut">terminal</small>
              <IconButton
                icon="close"
                label={`Remove terminal ${title}`}
                tip="Remove terminal"
                small
                onClick={() =>
                  changeChatDraft(chatId, {
                    terminals: terminals.filter((terminal) => terminal.id !== id),
                  })
                }
              />
            </li>
          ))}
          {references.map((path) => (
            <li key={path} className="chip" title={path}>
              <FileIcon name={basename(path)} />
              <span className="cut">{basename(path)}</span>
              {path.includes('/') && (
                <small className="cut">{path.slice(0, path.lastIndexOf('/'))}</small>
              )}
              <IconButton
                icon="close"
                label={`Remove ${path}`}
                tip="Remove file"
                small
                onClick={() =>
                  changeChatDraft(chatId, {
                    references: references.filter((reference) => reference !== path),
                  })
                }
              />
            </li>
          ))}
        </ul>
      )}
      <Images {...{ chatId, providerId, fault }} />
    </>
  );
}

function Images({ chatId, providerId, fault }: AttachedContextProps) {
  const attachments = useStorePart(chatDraft(chatId), (prepared) => prepared.attachments);
  const { items, blockingMessage } = attachmentState(attachments, providerId);
  const warning = fault ?? blockingMessage;
  return (
    <>
      {items.length > 0 && (
        <ul className="composer-images" aria-label="Attachments ready to send">
          {items.map(({ item, state, issue }) => {
            const { id, name } = item;
            const size = 'size' in item ? formatAttachmentSize(item.size) : undefined;
            const note = {
              reading: 'Reading…',
              unsupported: 'Not supported by this model',
              failed: 'Could not be read',
              ready: size ?? 'Image',
            }[state];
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
                  tip="Remove attachment"
                  small
                  onClick={() =>
                    changeChatDraft(chatId, {
                      attachments: attachments.filter((attachment) => attachment.id !== id),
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
