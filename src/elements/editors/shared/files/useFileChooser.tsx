import { useRef } from 'react'

/** A hidden file input to draw, and the function that opens it. The same file can be chosen twice. */
export function useFileChooser(
  { accept, multiple, label }: { accept: string; multiple?: boolean; label?: string },
  onChosen: (files: File[]) => void,
) {
  const ref = useRef<HTMLInputElement>(null)
  const input = (
    <input
      ref={ref}
      type="file"
      hidden
      aria-label={label}
      accept={accept}
      multiple={multiple}
      onChange={({ target }) => {
        onChosen([...(target.files ?? [])])
        target.value = ''
      }}
    />
  )
  return { input, open: () => ref.current?.click() }
}
