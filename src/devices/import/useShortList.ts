import { computed, ref } from 'vue'

/** The beginning of a list that may hold thousands; the next page comes when it is asked for. */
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
