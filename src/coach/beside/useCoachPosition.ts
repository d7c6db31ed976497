/*
 * Works out where the coach is drawn and hands the bubble and the panel what they need for it. His
 * resting place comes either from a search along one edge or from the point stored by the last
 * drop, and a drag or a flight overrides it while it lasts. useFreeScreen tells when the page has
 * settled, and only then is the place at the edge searched again. useDragging writes a drop to the
 * store, while useFlights hands back a landing, which counts until the next drop.
 */
import { computed, effectScope, shallowRef, watch, type Ref } from 'vue'
import { isScrollLocked } from '@/lib/host/layers'
import { isNativeApp } from '@/lib/host/native'
import { clampBubblePosition, MARGIN, type Point } from './geometry'
import { canStay, findNoteSide, findStandingPosition, MIN_ROOM, type StandingPosition } from './standing'
import { useAiFloatingStore } from './store'
import { useDragging } from './useDragging'
import type { useFlights } from './useFlights'
import { useFreeScreen } from './useFreeScreen'

const FROM_BELOW = 104

type Side = 'left' | 'right'

/** The coach's position: where he has found room, where the runner has put him, or somewhere on the way */
export function useCoachPosition({
  safeArea,
  isShown,
  speaks,
  mayFly,
}: {
  safeArea: Readonly<Ref<HTMLElement | null>>
  isShown: () => boolean
  /** There is a note to show. */
  speaks: () => boolean
  mayFly: () => boolean
}) {
  const [size, height] = isNativeApp() ? [56, 70] : [72, 90]
  const store = useAiFloatingStore()

  // ---- At rest ----

  /** Where his last flight ended; null before the first one, and once the runner has moved him */
  const landed = shallowRef<{ side: Side; bottom: number } | null>(null)
  const stand = shallowRef<StandingPosition>({
    bottom: innerHeight - FROM_BELOW,
    room: MIN_ROOM,
    isOnLine: false,
  })
  const noteAt = shallowRef<'above' | 'beside' | null>(null)
  // A landing outranks the stored position, so after a flight he looks for room himself even if
  // the runner had put him somewhere before.
  const standsByHimself = computed(() => landed.value !== null || store.position === null)

  const { bounds, isScrolling, rest } = useFreeScreen(safeArea, (isMoved) => {
    if (!isShown() || isScrollLocked.value) return
    if (standsByHimself.value) {
      const { side, bottom } = landed.value ?? { side: 'right', bottom: innerHeight - FROM_BELOW }
      // The free area may have shrunk since he landed, so the lowest place allowed moves up with
      // its lower end.
      const lowest = Math.min(bottom, bounds.value.bottom - MARGIN)
      // After a mere press or new data he keeps his place as long as canStay accepts it. Without
      // this check he could jump whenever a request ends.
      if (isMoved || !canStay(side, stand.value, height, bounds.value))
        stand.value = findStandingPosition(side, lowest, height, bounds.value)
    }
    noteAt.value = speaks() ? findNoteSide(side.value, bodyAt(at.value)) : null
  })
  // The page may have changed under the overlay.
  watch(isScrollLocked, (isCovered) => isCovered || rest())
  // A point is the centre of a square of `size` at his feet, and the rest of his height rises
  // above it. With size 72 and height 90, y = 500 gives a bottom of 536 and a top of 446.
  const bodyAt = ({ x, y }: Point) => {
    const bottom = y + size / 2
    return { left: x - size / 2, right: x + size / 2, top: bottom - height, bottom }
  }

  const clamp = (point: Point) => clampBubblePosition(point, bounds.value, size, height - size / 2)
  const atEdge = (side: Side) =>
    side === 'left' ? bounds.value.left + size / 2 : bounds.value.right - size / 2
  const sideOf = ({ x }: Point): Side => (x < (bounds.value.left + bounds.value.right) / 2 ? 'left' : 'right')

  const resting = computed((): Point => {
    // The position can't be null here, because standsByHimself would be true then.
    if (!standsByHimself.value) return clamp(store.position!)
    return { x: atEdge(landed.value?.side ?? 'right'), y: stand.value.bottom - size / 2 }
  })
  const side = computed(() => sideOf(resting.value))

  // ---- Moving ----

  const { dragged, orbitFacing, isPressed, isClick, grip } = useDragging({
    store,
    bounds,
    size,
    clamp,
    // A press ends a flight at once and starts the wait for the next one anew. If the press
    // outlasts that wait, `mayFly` below refuses and the wait begins again.
    onPress: () => {
      flights.value?.stop()
      flights.value?.waitForNext()
    },
    onDropped: () => {
      landed.value = null
    },
  })

  /** Only loaded if the runner has switched them on */
  const flights = shallowRef<ReturnType<typeof useFlights>>()
  // Created during setup, so it ends with the component. The code after `await` runs outside
  // setup, where the watcher and the listener of useFlights would belong to no scope and never be
  // released.
  const scope = effectScope()
  async function loadFlights() {
    const { useFlights } = await import('./useFlights')
    // Switching flights off and on during the first load gets here twice, and `??=` keeps that
    // from starting a second set of timers.
    flights.value ??= scope.run(() =>
      useFlights({
        isWanted: () => store.patrolEnabled && store.collapsed,
        mayFly: () => !isPressed() && isShown() && rests.value && mayFly(),
        plan: () => {
          const toX = atEdge(side.value === 'left' ? 'right' : 'left')
          const highest = clamp({ x: toX, y: bounds.value.top }).y
          return { from: at.value, toX, minY: highest, maxY: clamp({ x: toX, y: bounds.value.bottom }).y }
        },
        onLanded: (position) => {
          landed.value = { side: sideOf(position), bottom: position.y + size / 2 }
          rest()
        },
      }),
    )
  }
  watch(
    () => store.patrolEnabled,
    (isWanted) => isWanted && void loadFlights(),
    { immediate: true },
  )
  const flying = computed(() => flights.value?.flight.value ?? null)

  const moving = computed(() => dragged.value ?? flying.value)
  const rests = computed(() => !moving.value && (standsByHimself.value || !store.hovering))
  // If he rests where the runner dropped him, the stored x only decides the side: he is drawn
  // right at that edge, at the stored height.
  const at = computed(
    () => moving.value ?? (rests.value ? { x: atEdge(side.value), y: resting.value.y } : resting.value),
  )

  return {
    size,
    bounds,
    /** Props for `CoachBubble` */
    bubble: computed(() => ({
      height,
      at: at.value,
      side: side.value,
      rests: rests.value,
      noteAt: noteAt.value,
      room: standsByHimself.value ? (isScrolling.value ? MIN_ROOM : stand.value.room) : null,
      facing: orbitFacing.value ?? flying.value?.facing ?? (side.value === 'left' ? 'right' : 'left'),
      isOnLine: standsByHimself.value && stand.value.isOnLine,
    })),
    /** Null: the panel is in the lower right corner. */
    panelAt: computed(() => dragged.value ?? (standsByHimself.value ? null : resting.value)),
    isInAir: computed(() => orbitFacing.value !== null || flying.value !== null),
    grip,
    isClick,
    /** Adapts his position and his note to what the page shows now. */
    rest,
  }
}
