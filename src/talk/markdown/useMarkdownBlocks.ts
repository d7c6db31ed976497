import { computed } from 'vue'
import { createMarkdownReader, type MarkdownRules } from './reader'

/** The blocks of a text that may still be arriving */
export function useMarkdownBlocks(content: () => string, isGrowing: () => boolean, reading: MarkdownRules) {
  const read = createMarkdownReader(reading)
  return computed(() => read(content(), isGrowing()))
}

/** Whether words may still be arriving in this block */
export const isNearEnd = (index: number, blocks: readonly unknown[]) => index >= blocks.length - 2
