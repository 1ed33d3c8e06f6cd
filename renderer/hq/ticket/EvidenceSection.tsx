/*
 * Shows a one-line summary of the evidence behind a ticket, which opens to the request, each part,
 * the sign-off, the open points and the totals. `buildTicketEvidence` gathers everything from the
 * office state, and the component only lays it out. `partLines` turns each part into plain
 * sentences, using the `nameOf` lookup it is handed to put names in place of ids.
 */
import type { OfficeState, StaffAgent } from '@brenvik/shared-types';
import { useId, useMemo, useState } from 'react';
import { counted } from '../../app/format';
import './EvidenceSection.css';
import {
  buildTicketEvidence,
  type EvidencePart,
  evidenceSummary,
  modelLabel,
} from './ticketEvidence';

interface EvidenceSectionProps {
  office: OfficeState;
  ticketId: string;
  roster: readonly StaffAgent[];
}

/** What stands behind a change, in one line that opens. */
export function EvidenceSection({ office, ticketId, roster }: EvidenceSectionProps) {
  const bodyId = useId();
  const [isOpen, setOpen] = useState(false);
  // Building is repeated only when the office state or the ticket changes, not when the section is
  // opened or closed. It must stay above the early return, since hooks have to run in the same
  // order on every render.
  const evidence = useMemo(() => buildTicketEvidence(office, ticketId), [office, ticketId]);
  if (!evidence) return null;
  const { request, parts, signOff, openPoints, totals } = evidence;
  // Someone who is not in the roster is shown by id. `||` also turns an empty id into the dash,
  // which `??` would let through.
  const nameOf = (id: string | undefined) =>
    roster.find((agent) => agent.id === id)?.name ?? (id || '—');
  return (
    <section className="evidence">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? bodyId : undefined}
        onClick={() => setOpen(!isOpen)}
      >
        <span aria-hidden="true">{isOpen ? '▾' : '▸'}</span> Evidence · {evidenceSummary(evidence)}
      </button>
      {isOpen && (
        <div id={bodyId}>
          <p>
            <b>Request</b> {request.title}
            {request.description && ` — ${request.description}`}
          </p>
          {parts.map((part) => (
            <div key={part.key}>
              <b>
                {part.key} · {part.title}
              </b>
              {partLines(part, nameOf).map((line) => (
                <p key={line}>{line}</p>
              ))}
            </div>
          ))}
          {signOff && (
            <p>
              <b>Sign-off</b> {signOff.verdict} by {nameOf(signOff.by)} ·{' '}
              {counted(signOff.notes?.length ?? 0, 'note')}
            </p>
          )}
          {openPoints.length > 0 && (
            <div>
              <b>Open points</b>
              <ul>
                {openPoints.map((point) => (
                  <li key={point}>{point}</li>
                ))}
              </ul>
            </div>
          )}
          <p className="number">
            {totals.turns} turns · {totals.tokens.toLocaleString()} tokens · $
            {totals.costUsd.toFixed(3)}
          </p>
        </div>
      )}
    </section>
  );
}

/**
 * Gives the lines of one part in a fixed order: files, builder, checks, review, QA. Only the files
 * line is there in every case; each other line needs its record. The caller uses the text of a
 * line as its React key, so the lines of one part should differ.
 */
function partLines(
  { files, developer, checks, review, qa }: EvidencePart,
  nameOf: (id: string | undefined) => string,
): readonly string[] {
  // Starts from 0, so a part without files reads +0 / −0. Files with 3 and 4 added lines give +7.
  const sum = (field: 'added' | 'removed') => files.reduce((total, file) => total + file[field], 0);
  const lines = [`${counted(files.length, 'file')} · +${sum('added')} / −${sum('removed')}`];
  if (developer) lines.push(`Built by ${nameOf(developer.id)} on ${modelLabel(developer.model)}`);
  if (checks) {
    // Used only when there is a command. With an empty command the line says "not run", whatever
    // `ok` holds.
    const result = `${checks.command} · ${checks.ok ? 'passed' : 'failed'}`;
    const again = checks.qaRun ? ` · ${checks.qaRun} in QA` : '';
    lines.push(`Checks: ${checks.command ? result + again : 'not run'}`);
  }
  if (review) {
    const { verdict, by, model, comments } = review;
    const who = `${nameOf(by)} on ${modelLabel(model)}`;
    lines.push(`Review: ${verdict} by ${who} · ${counted(comments, 'comment')}`);
  }
  if (qa) {
    const { verdict, appStarted, clicked, typed, screenshots, unverified } = qa;
    // Left out when the app did not start, so the line then has no counts of clicks, typing or
    // screenshots.
    const app = ` · app opened · ${clicked} clicks · ${typed} typed · ${screenshots} screenshots`;
    const rest = unverified ? ` · unverified: ${unverified}` : '';
    lines.push(`QA: ${verdict}${appStarted ? app : ''}${rest}`);
  }
  return lines;
}
