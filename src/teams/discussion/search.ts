/*
 * Links a search bar with the discussion below it through one shared object. A common ancestor
 * provides the object, the discussion attaches its own finder, and calls to `search` and `jump`
 * are passed on to that. Until a finder is attached, a search finds nothing and a jump reports
 * false.
 */
import { inject, provide, ref, shallowRef, type InjectionKey } from 'vue'

/** What the discussion does for the search bar above it */
interface Finder {
  search: (query: string) => Promise<readonly number[]>
  /** False if the message can't be reached */
  jump: (messageId: number) => Promise<boolean>
}

function makeSearch() {
  const finder = shallowRef<Finder | null>(null)
  const isOpen = ref(false)
  const highlight = ref('')
  return {
    isOpen,
    highlight,
    open: () => void (isOpen.value = true),
    close() {
      isOpen.value = false
      highlight.value = ''
    },
    search: async (query: string) => finder.value?.search(query) ?? [],
    jump: async (messageId: number) => finder.value?.jump(messageId) ?? false,
    attach: (own: Finder) => void (finder.value = own),
  }
}
type DiscussionSearch = ReturnType<typeof makeSearch>

const SEARCH: InjectionKey<DiscussionSearch> = Symbol('discussion-search')
export function provideDiscussionSearch(): DiscussionSearch {
  const search = makeSearch()
  provide(SEARCH, search)
  return search
}
/**
 * The `!` only satisfies the type checker: without a provider further up, this is undefined.
 */
export const useDiscussionSearch = () => inject(SEARCH)!
