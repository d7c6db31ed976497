/** Under which readers' marks in a runner's own book are kept: in its own words, or in what the coach wrote on it */
export const textTarget = (id: number, chapter: number) => `upload:${id}:${chapter}`
export const analysisTarget = (id: number, chapter: number) => `upload:${id}:a${chapter}`
export const overviewTarget = (id: number) => `upload:${id}:overview`
