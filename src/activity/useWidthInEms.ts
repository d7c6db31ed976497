import { computed, type Ref } from 'vue'
import { useSize } from '@/lib/host/size'

/** The width of a line in ems; `Infinity` until it has been measured */
export function useWidthInEms(line: Readonly<Ref<HTMLElement | null>>) {
  const size = useSize(line)
  return computed(() =>
    size.value.width ? size.value.width / parseFloat(getComputedStyle(line.value!).fontSize) : Infinity,
  )
}

/** The width of a digit, in ems */
export const DIGIT_WIDTH_EM = 0.64
