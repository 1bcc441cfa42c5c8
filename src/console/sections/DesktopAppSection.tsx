import { DesktopAppSettings } from '@/components/desktop/DesktopAppSettings'

export default function DesktopAppSection() {
  return (
    <div className="mx-auto max-w-reading">
      <DesktopAppSettings />
    </div>
  )
}
