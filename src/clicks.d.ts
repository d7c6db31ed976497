import 'vue'

/** Makes the type checker refuse click handlers whose parameter isn't the event. */
declare module 'vue' {
  interface ComponentCustomProps {
    onClick?: (event: MouseEvent) => void
  }
}
