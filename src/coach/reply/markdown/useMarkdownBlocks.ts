import { computed } from 'vue'
import { createMarkdownReader, type Reading } from './reader'
import { useFrames } from './useFrames'

/** The blocks of a text that may still be arriving, read at most once a frame. */
export function useMarkdownBlocks(content: () => string, isGrowing: () => boolean, reading: Reading) {
  const read = createMarkdownReader(reading)
  const shown = useFrames(content, isGrowing)
  return computed(() => read(shown.value, isGrowing()))
}

/** Where words may still be rising */
export const isNearEnd = (index: number, blocks: readonly unknown[]) => index >= blocks.length - 2
