import type { AgentAppearance } from '@brenvik/shared-types';
import { type AnimationAction, type Bone, Group, type Quaternion } from 'three';
import { buildFigure, type Figure } from './figure';
import { armBones, relaxArms, turnBone, UPWARDS } from './pose';
import { type Action, type Ground, isSeated, type Walker } from './walker';

interface Arm {
  readonly bone: Bone;
  readonly rest: Quaternion;
  /** As the clip holds it. */
  readonly posed: Quaternion;
}

/** A figure that does what its walker does. */
export interface Body {
  /** Stands on the floor where the person is. */
  readonly holder: Group;
  readonly figure: Figure;
  readonly arms: readonly Arm[];
  playing?: { readonly name: Action; readonly action: AnimationAction };
}

/** The clip moves the feet at this speed, in metres a second. */
const CLIP_SPEED = 0.9;
const FASTEST_CLIP = 2.2;
const DESK_CHAIR = 0.2;
const prefersStill = matchMedia('(prefers-reduced-motion: reduce)');

export async function makeBody(id: string, look: AgentAppearance): Promise<Body> {
  const figure = await buildFigure(look);
  const holder = new Group();
  holder.name = id;
  holder.add(figure.model);
  const arms = armBones(figure.model).map((bone) => ({
    ...{ bone, rest: bone.quaternion.clone(), posed: bone.quaternion.clone() },
  }));
  return { holder, figure, arms };
}
export function disposeBody({ holder, figure }: Body): void {
  holder.removeFromParent();
  figure.dispose();
}

function playAction(body: Body, { action: name, fade }: Walker, { speed, isStill }: Ground): void {
  const { playing, figure } = body;
  if (playing?.name === name) return;
  const clip = figure.clip(name);
  if (!clip) return;
  const action = figure.mixer.clipAction(clip).reset();
  if (name === 'walk') action.timeScale = Math.min(FASTEST_CLIP, speed / CLIP_SPEED);
  // Nobody breathes in step with the others.
  else action.time = Math.random() * clip.duration;
  action.play();
  if (playing && isStill) playing.action.stop();
  else if (playing) action.crossFadeFrom(playing.action, fade, false);
  body.playing = { name, action };
}

/** On the keyboard at a desk, in the lap elsewhere. */
function poseArms({ figure, arms }: Body, walker: Walker, isBusy: boolean, elapsed: number): void {
  if (!isSeated(walker)) {
    relaxArms(arms.map(({ bone }) => bone));
    return;
  }
  const isAtDesk = (walker.seat?.lift ?? DESK_CHAIR) >= DESK_CHAIR;
  for (const [index, { bone, rest }] of arms.entries()) {
    // The hands tap in turn.
    const typing = isBusy ? Math.max(0, Math.sin(elapsed * 14 + index * Math.PI)) * 0.12 : 0;
    const inwards = index === 0 ? -1 : 1;
    bone.quaternion.copy(rest);
    turnBone(figure.model, bone, isAtDesk ? typing - 1.22 : -0.45);
    turnBone(figure.model, bone, inwards * (isAtDesk ? 0.5 : 0.4), UPWARDS);
  }
}

export function moveBody(
  body: Body,
  walker: Walker,
  isBusy: boolean,
  ground: Ground,
  seconds: number,
  elapsed: number,
): void {
  const { holder, figure, arms } = body;
  holder.visible = !walker.isHidden;
  if (walker.isHidden) return;
  holder.position.set(walker.at.x, 0, walker.at.z);
  holder.rotation.y = walker.facing;
  const isNew = !body.playing;
  playAction(body, walker, ground);
  // The mixer writes only what its clips change, so it must find the arms as it left them.
  for (const { bone, posed } of arms) bone.quaternion.copy(posed);
  figure.mixer.update(prefersStill.matches ? 0 : seconds);
  for (const { bone, posed } of arms) posed.copy(bone.quaternion);
  poseArms(body, walker, isBusy, elapsed);
  const { position } = figure.model;
  const part = isNew || ground.isStill ? 1 : Math.min(1, 9 * seconds);
  position.y += (walker.lift - position.y) * part;
}
