import { computed, ref } from 'vue'

/** Shows the beginning of a list that may have thousands of rows, and another page on request. */
export function useShortList<Item>(list: () => readonly Item[], first = 12, page = 50) {
  const length = ref(first)
  return {
    shown: computed(() => list().slice(0, length.value)),
    more: computed(() => Math.max(0, list().length - length.value)),
    showMore: () => {
      length.value += page
    },
  }
}
