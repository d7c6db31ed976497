/** The service's address: `/api` on the page's own host, unless the build names another. */
export const API_BASE_URL: string = import.meta.env.VITE_API_BASE ?? '/api'
