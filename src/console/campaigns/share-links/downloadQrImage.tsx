import { QRCodeCanvas } from 'qrcode.react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { downloadBlob } from '@/lib/platform/downloadBlob'

const SIDE_PX = 1_000

/** Saves an address as a QR picture. It is drawn here, so no outside service learns the address. */
export function downloadQrImage(address: string, fileName: string) {
  const holder = document.createElement('div')
  const root = createRoot(holder)
  flushSync(() => root.render(<QRCodeCanvas value={address} size={SIDE_PX} marginSize={4} level="M" />))
  // The drawn canvas grows with the screen's pixel density; the file has one size.
  const picture = Object.assign(document.createElement('canvas'), { width: SIDE_PX, height: SIDE_PX })
  const drawn = holder.querySelector('canvas')
  if (drawn) picture.getContext('2d')?.drawImage(drawn, 0, 0, SIDE_PX, SIDE_PX)
  root.unmount()
  picture.toBlob((image) => image && downloadBlob(image, fileName), 'image/png')
}
