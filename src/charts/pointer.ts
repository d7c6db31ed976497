/**
 * How far along an element the pointer is: 0 and 1 are its ends, without the margins. Uses `offsetX`, which is also
 * right in a chart that is turned sideways.
 */
export const pointerFraction = ({ offsetX, currentTarget }: MouseEvent, margin = 0): number =>
  (offsetX - margin) / ((currentTarget as HTMLElement).clientWidth - 2 * margin)
