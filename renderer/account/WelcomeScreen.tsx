import type { ReactNode } from 'react';
import { Chip } from '../app/controls/Chip';
import { Dot } from '../app/controls/Dot';
import { Mark } from '../app/controls/Mark';
import { SignInRings } from './SignInRings';
import './WelcomeScreen.css';

/** The whole window before the user is in front of the projects: the name of the app, and one card. */
export const WelcomeScreen = ({ label, children }: { label: string; children: ReactNode }) => (
  <main className="sign-in">
    <SignInRings />
    <header>
      <Mark size={56} label="Brenvik" />
      <h1>
        Brenvik
        <Chip tone="accent">
          <Dot />
          Beta
        </Chip>
      </h1>
    </header>
    <section className="card" aria-label={label}>
      {children}
    </section>
    <footer className="label">brenvik.example</footer>
  </main>
);
