import { type Bone, type Object3D, Quaternion, Vector3 } from 'three';

export const armBones = (model: Object3D) =>
  ['arm-left', 'arm-right'].flatMap((name) => model.getObjectByName(name) ?? []) as Bone[];

/** Lets the arms hang down. The clips hold them a little away from the body. */
export function relaxArms(arms: readonly Bone[]): void {
  for (const [index, { rotation }] of arms.entries()) {
    const side = Math.sign(rotation.z) || (index === 0 ? -1 : 1);
    rotation.z = side * Math.min(1.32, Math.abs(rotation.z) + 0.54);
  }
}

export const SIDEWAYS = new Vector3(1, 0, 0);
export const UPWARDS = new Vector3(0, 1, 0);
const direction = new Vector3();
const turn = new Quaternion();

/** Turns a bone about an axis of the whole figure. */
export function turnBone(model: Object3D, bone: Bone, angle: number, axis = SIDEWAYS): void {
  turn.identity();
  for (let parent = bone.parent; parent && parent !== model; parent = parent.parent) {
    turn.premultiply(parent.quaternion);
  }
  direction.copy(axis).applyQuaternion(turn.invert());
  bone.quaternion.premultiply(turn.setFromAxisAngle(direction, angle));
}
