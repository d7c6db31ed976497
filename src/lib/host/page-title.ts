import { onScopeDispose, shallowReactive, watchEffect } from 'vue'

type Title = () => string | undefined

/** The last one is shown. */
const titles = shallowReactive<Title[]>([])
let originalTitle = ''

/** Puts the title of what was opened last into `document.title`. When that closes, the previous title returns. */
export function usePageTitle(title: Title) {
  if (!titles.length) originalTitle = document.title
  titles.push(title)
  watchEffect(() => {
    if (titles.at(-1) === title) document.title = [title(), 'Strivon'].filter(Boolean).join(' · ')
  })
  onScopeDispose(() => {
    titles.splice(titles.indexOf(title), 1)
    if (!titles.length) document.title = originalTitle
  })
}
