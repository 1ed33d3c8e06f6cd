import type { FunctionComponent } from 'react';
import { Empty } from '../controls/Empty';

const standIns = new WeakSet<FunctionComponent<never>>();

function standIn(component: FunctionComponent): FunctionComponent<object> {
  standIns.add(component);
  return component;
}

/** Stands for what this version does not have: `notYet('Pull requests are')`. Without a subject nothing is shown. */
export const notYet = (subject?: string) =>
  standIn(() => subject && <Empty>{subject} not part of this version yet.</Empty>);

/** Asked before a command or a button is offered that would only lead to a stand-in. */
export const isBuilt = (component: FunctionComponent<never>) => !standIns.has(component);
