import 'vue'

/** A handler that takes the click for something else is an error of types. */
declare module 'vue' {
  interface ComponentCustomProps {
    onClick?: (event: MouseEvent) => void
  }
}
