import { onScopeDispose, shallowReactive, watchEffect } from 'vue'

type Title = () => string | undefined

/** The last one lies on top. */
const open = shallowReactive<Title[]>([])
let pagesOwn = ''

/** The window's title names what is open; what lies underneath has it back afterwards. */
export function usePageTitle(title: Title) {
  if (!open.length) pagesOwn = document.title
  open.push(title)
  watchEffect(() => {
    if (open.at(-1) === title) document.title = [title(), 'Strivon'].filter(Boolean).join(' · ')
  })
  onScopeDispose(() => {
    open.splice(open.indexOf(title), 1)
    if (!open.length) document.title = pagesOwn
  })
}
