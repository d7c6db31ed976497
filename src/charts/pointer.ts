/**
 * How far along an element the pointer is, from 0 to 1, without the margins at both ends. Uses `offsetX`, which is also
 * right in a chart that is turned sideways.
 */
export const pointerFraction = ({ offsetX, currentTarget }: MouseEvent, margin = 0): number =>
  (offsetX - margin) / ((currentTarget as HTMLElement).clientWidth - 2 * margin)
