/** Where calendars read the runner's plan: under the service's address, which may be a path of the page's own */
export const feedAddress = (token: string, service: string, origin: string): string =>
  new URL(`${service.replace(/\/+$/, '')}/calendar/${encodeURIComponent(token)}.ics`, `${origin}/`).href

/** The system hands it to its calendar. */
export const calendarAppAddress = (address: string): string => address.replace(/^https?:/, 'webcal:')
