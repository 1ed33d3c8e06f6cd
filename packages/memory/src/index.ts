export * from './agentNames';
export * from './digest';
export * from './moveVaults';
export * from './noteText';
export * from './vault';
export * from './vaultFolders';
