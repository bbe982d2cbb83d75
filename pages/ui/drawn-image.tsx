import type { ComponentProps } from 'react'

/** A dot, a tile or a drawing that says something: screen readers meet it as an image with this name. */
export function DrawnImage({ label, ...props }: ComponentProps<'span'> & { label: string }) {
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- it has no file that an img element could show
  return <span role="img" aria-label={label} {...props} />
}
