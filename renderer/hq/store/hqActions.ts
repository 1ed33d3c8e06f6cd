import { companyActions } from './companyActions';
import { viewActions } from './viewActions';
import { workActions } from './workActions';

/** All that a view can do with the company. */
export const hqActions = { ...companyActions, ...workActions, ...viewActions };
