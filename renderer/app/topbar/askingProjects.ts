import { createStore } from '../store';

/** By path, the projects behind the one in front in which a shell waits for the person. The workspace knows them. */
export const askingProjects = createStore<readonly string[]>([]);
