/*
 * Shows its children in a frame that keeps a device's proportions, measuring the room left and
 * shrinking the picture to fit.
 */
import type { ReactNode } from 'react'
import { useElementSize } from '@/lib/look/useElementSize'

/**
 * The phone's cap of 280 / 360 keeps it at most 280 pixels wide.
 */
const DEVICES = {
  desktop: { width: 1280, height: 720, largestScale: 1 },
  phone: { width: 360, height: 640, largestScale: 280 / 360 },
}

export type PreviewScreen = keyof typeof DEVICES

/** Lays its children out at the size of a device and scales the picture to the room there is. */
export function DevicePreviewFrame({ device, children }: { device: PreviewScreen; children: ReactNode }) {
  const [room, roomRef] = useElementSize()
  const { width, height, largestScale } = DEVICES[device]
  // The tightest limit wins: a desktop in a room of 640 by 720 gets min(1, 0.5, 1), so the frame
  // is 640 by 360.
  const scale = Math.min(largestScale, room.width / width, room.height / height)
  return (
    <div ref={roomRef} className="relative min-h-0 flex-1">
      <div
        className="absolute inset-0 m-auto overflow-clip rounded-xl shadow-float outline outline-border"
        style={{ width: width * scale, height: height * scale }}
      >
        <div className="relative origin-top-left" style={{ width, height, scale }}>
          {children}
        </div>
      </div>
    </div>
  )
}
