import { computed, onScopeDispose, ref, watch } from 'vue'

/**
 * What stands beside the page takes a part of its width. Layouts that want a wide page then begin at a wider window:
 * the page is laid out for the room that it has left.
 */
const taken = ref(0)

export const isPageShared = computed(() => taken.value > 0)
/** For `useMediaQuery`: where the layouts of `lg:` begin */
export const widePage = computed(() => `(min-width: ${1024 + taken.value}px)`)
/** The same for `xl:` */
export const widestPage = computed(() => `(min-width: ${1280 + taken.value}px)`)

/** A page that has two columns on an upright tablet too, where nothing else takes its width */
export const tabletPage = '(min-width: 48rem)'

/** In rem; below it the frame around the page is another one. */
const WIDE = 64
/** Of media queries, whatever size the page gives its text */
const REM = 16
const movedBy = (pixels: number, media: string) =>
  media.replace(/[\d.]+(?=rem)/g, (rem) => (Number(rem) < WIDE ? rem : String(Number(rem) + pixels / REM)))

const mediaIn = (rules: CSSRuleList): MediaList[] =>
  [...rules].flatMap((rule) => [
    ...(rule instanceof CSSMediaRule ? [rule.media] : []),
    ...('cssRules' in rule ? mediaIn(rule.cssRules as CSSRuleList) : []),
  ])

function breakpoints() {
  const media = [...document.styleSheets].flatMap((sheet) => {
    try {
      return mediaIn(sheet.cssRules)
    } catch {
      // From another origin, and none of ours.
      return []
    }
  })
  return media.map((list) => ({ list, own: list.mediaText })).filter(({ own }) => movedBy(1, own) !== own)
}

/** In whole pixels; 0 gives all of it back. */
export function takePageWidth(width: () => number) {
  const moving = breakpoints()
  const { style } = document.documentElement
  function take(pixels: number) {
    taken.value = pixels
    style.setProperty('--beside-page', `${pixels}px`)
    for (const { list, own } of moving) list.mediaText = movedBy(pixels, own)
  }
  watch(width, take, { immediate: true })
  onScopeDispose(() => take(0))
}
