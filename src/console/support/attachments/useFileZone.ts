import { type RefObject, useEffect, useEffectEvent, useState } from 'react'

const hasDraggedFiles = (transfer: DataTransfer | null): transfer is DataTransfer =>
  transfer !== null && transfer.types.includes('Files')

interface FileZone {
  onFiles: (files: File[]) => void
  isDisabled: boolean
}

/**
 * Takes files that are dropped, and images that are pasted, anywhere in the form around an element.
 * Returns whether files are being dragged over it; the form is outlined meanwhile.
 */
export function useFileZone(
  inner: RefObject<HTMLElement | null>,
  { onFiles, isDisabled }: FileZone,
): boolean {
  const [isDragActive, setIsDragActive] = useState(false)

  const handleDragOver = useEffectEvent((event: DragEvent, zone: HTMLElement) => {
    if (!hasDraggedFiles(event.dataTransfer)) return
    // Also beside the zone: a file that lands there would replace the page, and with it a running call.
    event.preventDefault()
    const takesFiles = !isDisabled && zone.contains(event.target as Node)
    event.dataTransfer.dropEffect = takesFiles ? 'copy' : 'none'
    setIsDragActive(takesFiles)
  })
  const handleDrop = useEffectEvent((event: DragEvent) => {
    if (!hasDraggedFiles(event.dataTransfer)) return
    event.preventDefault()
    if (!isDisabled) onFiles([...event.dataTransfer.files])
  })
  const handlePaste = useEffectEvent((event: ClipboardEvent) => {
    const images = [...(event.clipboardData?.files ?? [])].filter(({ type }) => type.startsWith('image/'))
    if (isDisabled || images.length === 0) return
    event.preventDefault()
    onFiles(images)
  })

  useEffect(() => {
    const zone = inner.current?.closest('form') ?? inner.current
    if (!zone) return
    const life = new AbortController()
    const options = { signal: life.signal }
    const reset = () => setIsDragActive(false)
    zone.addEventListener('drop', (event) => handleDrop(event), options)
    zone.addEventListener('paste', (event) => handlePaste(event), options)
    window.addEventListener('dragover', (event) => handleDragOver(event, zone), options)
    window.addEventListener('dragleave', ({ relatedTarget }) => relatedTarget ?? reset(), options)
    for (const name of ['drop', 'dragend', 'blur']) window.addEventListener(name, reset, options)
    return () => life.abort()
  }, [inner])

  useEffect(() => {
    const zone = inner.current?.closest('form') ?? inner.current
    if (!zone || !isDragActive) return
    const classes = ['outline-2', 'outline-dashed', 'outline-primary', '-outline-offset-2']
    zone.classList.add(...classes)
    return () => zone.classList.remove(...classes)
  }, [inner, isDragActive])

  return isDragActive
}
