/**
 * Keys under which marks in an uploaded book are stored: in a chapter's own text, in the coach's analysis of it, or in
 * his guide
 */

export const uploadTextMarkTarget = (id: number, chapter: number) => `upload:${id}:${chapter}`
export const uploadAnalysisMarkTarget = (id: number, chapter: number) => `upload:${id}:a${chapter}`
export const uploadOverviewMarkTarget = (id: number) => `upload:${id}:overview`
