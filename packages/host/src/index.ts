export * from './desktopServices';
export * from './hostCore';
export * from './hostRuntime';
export { listRunningProjects, type RunningProject } from './runner/startProjectRunner';
export * from './startHost';
export * from './terminal/hostTerminals';
