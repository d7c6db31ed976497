/**
 * The library takes a tooltip's text for markup, and people's own words stand in it. So whatever a formatter gives is
 * shown as it is written, a line each, the first one as the title.
 */
function plainText(text: unknown): HTMLElement {
  const slip = document.createElement('div')
  slip.className =
    'max-w-70 rounded-md bg-foreground px-3 py-2 text-xs whitespace-pre-wrap text-background first-line:font-semibold'
  slip.textContent = String(text)
  return slip
}

interface Sizes {
  contentSize: [width: number, height: number]
  viewSize: [width: number, height: number]
}

/** Over the chart, so that no box hides what is being read. */
function aboveChart(
  [x]: [number, number],
  _: unknown,
  __: unknown,
  ___: unknown,
  { contentSize, viewSize }: Sizes,
) {
  const [width, height] = contentSize
  return [Math.max(0, Math.min(x - width / 2, viewSize[0] - width)), -height - 4]
}

type Formatter = (...given: never[]) => unknown

/** For an option or one of its series: its tooltip as a slip with nothing but text on it. */
export function withPlainTooltip<Holder extends { tooltip?: object | readonly object[] }>(
  holder: Holder,
): Holder {
  if (!holder.tooltip) return holder
  const { formatter, ...tooltip } = holder.tooltip as { formatter?: string | Formatter }
  return {
    ...holder,
    tooltip: {
      position: aboveChart,
      padding: 0,
      borderWidth: 0,
      backgroundColor: 'transparent',
      extraCssText: 'box-shadow: none',
      ...tooltip,
      formatter:
        typeof formatter === 'function' ? (...given: never[]) => plainText(formatter(...given)) : formatter,
    },
  }
}
