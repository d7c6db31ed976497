import { computed, type Ref } from 'vue'
import { useElementWidth } from '@/lib/host/element-width'

/** How wide a line is, in the size of its own letters. */
export function useLetterRoom(line: Readonly<Ref<HTMLElement | null>>) {
  const width = useElementWidth(line)
  return computed(() =>
    width.value ? width.value / parseFloat(getComputedStyle(line.value!).fontSize) : Infinity,
  )
}

/** Of a digit, in ems */
export const DIGIT = 0.64
