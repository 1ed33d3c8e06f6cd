/** The host asks its own services by itself, without a page. */
export const OWN_REQUEST = { clientId: 'host', kind: 'window', userId: null } as const;
