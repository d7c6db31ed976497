/**
 * How far along an element a pointer is, from 0 to 1, without the margins at its ends. Also in a chart that lies on its
 * side, where only the offset knows which way is along.
 */
export const pointerFraction = ({ offsetX, currentTarget }: MouseEvent, margin = 0): number =>
  (offsetX - margin) / ((currentTarget as HTMLElement).clientWidth - 2 * margin)
