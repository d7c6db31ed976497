/**
 * Marks in an uploaded book are stored under these keys: one for a chapter's own text, one for the coach's analysis of
 * the chapter, and one for his guide to the book.
 */

export const uploadTextMarkTarget = (id: number, chapter: number) => `upload:${id}:${chapter}`
export const uploadAnalysisMarkTarget = (id: number, chapter: number) => `upload:${id}:a${chapter}`
export const uploadOverviewMarkTarget = (id: number) => `upload:${id}:overview`
