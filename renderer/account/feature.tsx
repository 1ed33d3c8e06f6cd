export { UpdateChip } from './updates/UpdateChip';
