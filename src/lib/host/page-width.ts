import { computed, onScopeDispose, ref, watch } from 'vue'

/**
 * A panel beside the page takes some of its width. The breakpoints of wide layouts then move up by as much, so that the
 * page is laid out for the width that is left.
 */
const taken = ref(0)

export const isPageNarrowed = computed(() => taken.value > 0)
/** For `useMediaQuery`: where the layouts of `lg:` begin */
export const widePageQuery = computed(() => `(min-width: ${1024 + taken.value}px)`)
/** The same for `xl:` */
export const widestPageQuery = computed(() => `(min-width: ${1280 + taken.value}px)`)

/** For pages with two columns on an upright tablet; a panel beside the page doesn't move this breakpoint. */
export const tabletPageQuery = '(min-width: 48rem)'

/** In rem. Breakpoints below it stay where they are, because they change the frame around the page. */
const WIDE = 64
/** Pixels per rem in media queries: the browser's default font size, not the page's */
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
      // A style sheet from another origin can't be read, and isn't ours.
      return []
    }
  })
  return media.map((list) => ({ list, own: list.mediaText })).filter(({ own }) => movedBy(1, own) !== own)
}

/** `width` is in whole pixels; 0 returns the full width to the page. */
export function reservePageWidth(width: () => number) {
  const moving = breakpoints()
  const { style } = document.documentElement
  function take(pixels: number) {
    taken.value = pixels
    if (pixels) style.setProperty('--beside-page', `${pixels}px`)
    else style.removeProperty('--beside-page')
    for (const { list, own } of moving) list.mediaText = movedBy(pixels, own)
  }
  watch(width, take, { immediate: true })
  onScopeDispose(() => take(0))
}
