/** A new API key. It is passed on as this object, which is emptied once the dialog has closed. */
export interface Secret {
  text: string
}
