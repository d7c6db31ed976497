/** Where the service answers: beside the page, unless the build names another address. */
export const API_BASE_URL: string = import.meta.env.VITE_API_BASE ?? '/api'
