export * from './agentNames';
export * from './digest';
export * from './moveVaults';
export * from './noteText';
export * from './suggestCleanup';
export * from './vault';
export * from './vaultFolders';
