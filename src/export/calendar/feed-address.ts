/** The address at which calendar apps read the runner's plan. `service` may be a path on the page's own host. */
export const feedAddress = (token: string, service: string, origin: string): string =>
  new URL(`${service.replace(/\/+$/, '')}/calendar/${encodeURIComponent(token)}.ics`, `${origin}/`).href

/** The system opens this address in its calendar app. */
export const calendarAppAddress = (address: string): string => address.replace(/^https?:/, 'webcal:')
