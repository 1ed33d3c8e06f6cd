/*
 * Looks through the running projects for the first one with a `url`.
 */
import { fieldsOf } from '@brenvik/shared-types';
import { hostClient } from '../daemon/hostClient';
import { inAppHost } from '../inAppHost';

/** The address of the development server that was started first. */
export async function defaultPreviewUrl(): Promise<string | undefined> {
  // Without a host in the app, `hostClient` is asked; a failed call counts as nothing running.
  const running: unknown =
    inAppHost()?.listRunningProjects() ??
    (await hostClient.invoke('project.running').catch(() => []));
  for (const project of Array.isArray(running) ? running : []) {
    const { url } = fieldsOf(project);
    if (typeof url === 'string') return url;
  }
  return undefined;
}
