/*
 * Shows the raw material of the look: colours, type sizes, icons and file pictures. Each theme
 * gets a tile with its own data attributes, so all of them stand side by side whatever theme the
 * page is in. The rest is drawn from lists and follows the page's theme.
 */
import { FileIcon } from '../controls/FileIcon';
import { ICON_NAMES, Icon } from '../controls/Icon';
import { Mark } from '../controls/Mark';
import { COLOR_THEMES } from '../look/theme';
import { Section, Show } from './Section';

/**
 * Each name becomes a custom property, so 'well' paints with var(--well) and has the title
 * "--well". With INKS that makes ten swatches in a tile; a name without such a property leaves its
 * swatch unpainted.
 */
const SURFACES = ['well', 'ground', 'card', 'overlay', 'raised'];
const INKS = ['ink', 'ink-soft', 'ink-faint', 'accent', 'lamp'];
const TONES = ['success', 'warn', 'danger', 'info'] as const;
/**
 * Split at single spaces, and each name is also a React key: keep one space between names and no
 * name twice.
 */
const FILES =
  'a.ts a.tsx a.js a.jsx a.vue a.json a.yml a.toml a.sql a.csv a.lock a.css a.scss a.html a.xml a.svg a.md a.txt a.sh a.png a.py a.rb a.go a.rs a.java a.kt a.swift a.php a.cs a.c package.json .gitignore Dockerfile';

/**
 * Both appearances land in one flat array, so a tile's key joins appearance and colour; the colour
 * alone would occur twice.
 */
export const Looks = () => (
  <Section title="Colour, type and icons">
    <Show about="Well, ground, card, overlay, raised; then ink, soft, faint, accent, lamp.">
      <div className="gallery-themes">
        {(['dark', 'light'] as const).flatMap((appearance) =>
          COLOR_THEMES.map(({ value, label }) => (
            <div
              key={`${appearance} ${value}`}
              className="gallery-theme"
              data-theme={appearance}
              data-color-theme={value}
            >
              {label}
              <div className="gallery-swatches">
                {[...SURFACES, ...INKS].map((role) => (
                  <i key={role} title={`--${role}`} style={{ background: `var(--${role})` }} />
                ))}
              </div>
              <span>
                {TONES.map((tone) => (
                  <span key={tone} className="tone" data-tone={tone}>
                    {tone}{' '}
                  </span>
                ))}
              </span>
            </div>
          )),
        )}
      </div>
    </Show>
    <Show about="Five sizes. Weight 600 for names, 500 for controls, 400 for text.">
      <span style={{ font: '600 var(--text-display)', color: 'var(--ink-strong)' }}>
        Good morning
      </span>
      <span className="title">Review changes</span>
      <span>What changed in the reader?</span>
      <span className="label">12 files</span>
      <span className="code">git switch offline-week</span>
    </Show>
    <Show about="The mark and the icons, by their names">
      <Mark size={40} />
      {ICON_NAMES.map((name) => (
        <span key={name} className="gallery-icon">
          <Icon name={name} />
          {name}
        </span>
      ))}
    </Show>
    <Show about="File pictures">
      {FILES.split(' ').map((name) => (
        <FileIcon key={name} name={name} />
      ))}
    </Show>
  </Section>
);
