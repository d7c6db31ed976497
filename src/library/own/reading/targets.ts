/**
 * Keys under which marks in an uploaded book are stored: in a chapter's own text, in the coach's analysis of it, or in
 * his guide
 */

export const textTarget = (id: number, chapter: number) => `upload:${id}:${chapter}`
export const analysisTarget = (id: number, chapter: number) => `upload:${id}:a${chapter}`
export const overviewTarget = (id: number) => `upload:${id}:overview`
