export { normalizePortAccess } from './portAccess';
export { TunnelManager, type TunnelOptions } from './tunnelManager';
