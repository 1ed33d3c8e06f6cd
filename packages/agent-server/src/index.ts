export { type ServiceOptions, startService } from './service';
