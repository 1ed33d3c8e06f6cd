import { type Fields, fieldsOf, textOf } from '@brenvik/shared-types';
import { getAuthToken } from './authToken';
import { requestService, type ServiceRequest } from './serviceRequest';

/** The service answered with an error. `status` tells a refused token from a fault of the service. */
export class ApiError extends Error {
  override readonly name = 'ApiError';
  constructor(
    readonly status: number,
    readonly body: Fields,
  ) {
    super(textOf(body.error) || `HTTP ${status}`);
  }
}

/** Asks the account service as the signed-in user and answers the record it sent. */
export async function apiFetch(
  path: string,
  request: Omit<ServiceRequest, 'token'> = {},
): Promise<Fields> {
  try {
    const response = await requestService(path, { ...request, token: getAuthToken() });
    if (response.ok) return fieldsOf(await response.json());
    throw new ApiError(response.status, fieldsOf(await response.json().catch(() => ({}))));
  } catch (error) {
    const isLate = error instanceof Error && error.name === 'TimeoutError';
    throw isLate ? new Error('Network timeout') : error;
  }
}
