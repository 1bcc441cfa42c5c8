import { WhiteboardCard } from './WhiteboardCard'

/** The Tools tab: one card for each of the room's extra tools. */
export default function StudioToolsPanel() {
  return (
    <div className="flex flex-col gap-3 overflow-y-auto p-3">
      <WhiteboardCard />
    </div>
  )
}
