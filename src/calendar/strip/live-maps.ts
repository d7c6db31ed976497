/** The maps that are alive on the page, each by what takes it down. A browser has only so many canvases to give. */
export const liveMaps = new Set<() => void>()
export const MOST_LIVE_MAPS = 12
