import { probeWebGL } from '../office/scene/webgl';

let answer: boolean | undefined;

/** Whether this machine can draw figures. Where it cannot, people are sketched. */
export function hasFigures(): boolean {
  answer ??= probeWebGL();
  return answer;
}
