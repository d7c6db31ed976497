import { computed, type Ref } from 'vue'
import { useSize } from '@/lib/host/size'

/** How wide a line is, in the size of its own letters. */
export function useLetterRoom(line: Readonly<Ref<HTMLElement | null>>) {
  const size = useSize(line)
  return computed(() =>
    size.value.width ? size.value.width / parseFloat(getComputedStyle(line.value!).fontSize) : Infinity,
  )
}

/** Of a digit, in ems */
export const DIGIT = 0.64
