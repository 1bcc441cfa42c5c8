/**
 * Takes only the first click of a double click. For buttons that change under the pointer: the second half must not
 * press what has come in their place.
 */
export const onFirstClick =
  (act: () => unknown) =>
  ({ detail }: { detail: number }): void => {
    if (detail < 2) act()
  }
