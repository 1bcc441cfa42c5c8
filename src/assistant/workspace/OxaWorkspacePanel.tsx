/*
 * Draws the assistant's workspace as tabs, with one view open at a time and a row that puts this
 * view on everyone's screen. The hook useWorkspaceTabs supplies the current view, the unseen ones
 * and the chosen diagram; the panel works out from the assistant's rights what may be edited or
 * shown. Edits leave through the one `edit` function that is passed down to the views, so
 * withholding it makes them read-only. The panel itself keeps no copy of the workspace.
 */
import { ScreenShare, ScreenShareOff } from 'lucide-react'
import {
  EMPTY_OXA_WORKSPACE,
  OXA_WORKSPACE_VIEWS,
  oxaViewHasContent,
  type OxaWorkspace,
  type OxaWorkspaceView,
  oxaWorkspaceViewCount,
} from '@protocol/oxa/workspace'
import type { OxaEdit } from '@protocol/oxa/workspaceEdits'
import { Button } from '@/components/ui/Button'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { useGlidingMarker } from '@/components/ui/useGlidingMarker'
import { text, useTranslation } from '@/lib/language/translate'
import { OXA_BUSY_MOODS, oxaMood, type OxaMoodState } from '../face/oxaMoods'
import { OXA_VIEW_ICONS } from '../face/viewIcons'
import { OxaBoardView } from './board/OxaBoardView'
import { OxaDiagramPanel } from './diagrams/OxaDiagramPanel'
import { OxaNotesView } from './lists/OxaNotesView'
import { OxaTodoList } from './lists/OxaTodoList'
import { OxaPlanView } from './plan/OxaPlanView'
import { useWorkspaceTabs } from './useWorkspaceTabs'
import './workspace.css'

const OXA_WORKSPACE_TABS: Record<OxaWorkspaceView, string> = {
  board: text('Board'),
  notes: text('Notes'),
  todos: text('To-dos'),
  diagram: text('Diagrams'),
  plan: text('Plan'),
}

/** What the panel reads of the assistant: her live value, or a stored workspace. */
export interface WorkspaceAssistant {
  /**
   * Null or undefined is drawn as an empty workspace.
   */
  workspace?: OxaWorkspace | null
  /** The key under which the last tab is remembered. */
  meetingId: string
  /**
   * Without this `edit` is ignored, even if it is given.
   */
  canCommand?: boolean
  edit?: OxaEdit
  /**
   * Adds the control for showing a view to everyone, but only together with the right to edit.
   */
  isManager?: boolean
  selfId?: string | null
  state?: OxaMoodState
}

const LIVE_DOT = 'size-1.5 shrink-0 rounded-full bg-live motion-safe:animate-breathe'

interface TabProps {
  view: OxaWorkspaceView
  workspace: OxaWorkspace
  isCurrent: boolean
  /**
   * Gives a dot only while the tab is not the current one, since an open view is being seen.
   */
  isUnseen: boolean
}

/**
 * Draws one tab with its icon, count and dots. The left dot stands for unseen changes and the
 * right one for the view that is on everyone's screen, so both can appear together.
 */
function Tab({ view, workspace, isCurrent, isUnseen }: TabProps) {
  const t = useTranslation()
  const Icon = OXA_VIEW_ICONS[view]
  // A count of 0 draws no number, 99 is written out, and 100 or more becomes "99+" to keep the
  // narrow tab from growing.
  const count = oxaWorkspaceViewCount(workspace, view)
  return (
    <TabsTrigger
      value={view}
      data-active={isCurrent || undefined}
      className="group relative h-12 min-w-0 flex-1 flex-col gap-1 rounded-lg px-0.5 text-[0.6875rem]/none data-[state=active]:bg-transparent data-[state=active]:shadow-none dark:data-[state=active]:bg-transparent pointer-coarse:h-12"
    >
      <span className="order-last max-w-full truncate py-0.5">{t(OXA_WORKSPACE_TABS[view])}</span>
      <span className="flex items-center gap-1">
        <Icon aria-hidden className="group-data-active:text-primary" />
        {count > 0 && (
          <span className="rounded-full bg-foreground/10 px-1 py-0.5 text-[0.625rem] tabular-nums">
            {count > 99 ? '99+' : count}
          </span>
        )}
      </span>
      {isUnseen && !isCurrent && (
        <span data-unseen className="absolute top-1.5 left-1.5 size-1.5 rounded-full bg-cyan-400" />
      )}
      {workspace.presented?.view === view && (
        <span
          role="img"
          aria-label={t('On everyone’s screen')}
          className={`absolute top-1.5 right-1.5 ${LIVE_DOT}`}
        />
      )}
    </TabsTrigger>
  )
}

/**
 * The label tells everybody that the view is on screen, while the button needs `onToggle`.
 * Somebody without the right to toggle sees the label alone, and the row disappears when there is
 * neither.
 */
function ShowingRow({ isShown, onToggle }: { isShown: boolean; onToggle?: () => void }) {
  const t = useTranslation()
  if (!isShown && !onToggle) return null
  return (
    <div className="mb-3 flex items-center gap-2">
      {isShown && (
        <p className="flex min-w-0 items-center gap-1.5 rounded-full bg-live/12 px-2.5 py-1 text-xs font-medium text-destructive">
          <span className={LIVE_DOT} />
          {t('On everyone’s screen')}
        </p>
      )}
      {onToggle && (
        <Button size="sm" variant="outline" className="ml-auto" onClick={onToggle}>
          {isShown ? <ScreenShareOff aria-hidden /> : <ScreenShare aria-hidden />}
          {isShown ? t('Stop showing') : t('Show everyone')}
        </Button>
      )}
    </div>
  )
}

/** The five tabs of the assistant's workspace; `archived` shows only those with content. It fills its parent's height. */
export function OxaWorkspacePanel({
  assistant,
  archived = false,
}: {
  assistant: WorkspaceAssistant
  archived?: boolean
}) {
  const t = useTranslation()
  const { meetingId, selfId } = assistant
  const workspace = assistant.workspace ?? EMPTY_OXA_WORKSPACE
  // The rights are settled here once. The views receive undefined when commands are not allowed
  // and need no check of their own for that.
  const edit = assistant.canCommand ? assistant.edit : undefined
  // Tells the tabs hook that the assistant is at work, which it needs in order to follow her
  // changes.
  const isBusy = OXA_BUSY_MOODS.includes(oxaMood(assistant.state))
  // The hook gets the workspace as it came, possibly null, and not the empty replacement, so it
  // can tell a missing workspace from an empty one.
  const { panel, view, select, unseen, diagram, pick } = useWorkspaceTabs(
    meetingId,
    assistant.workspace,
    isBusy,
  )
  // Returns the ref for the highlight behind the tabs, which moves when `view` changes.
  const marker = useGlidingMarker(view)

  const { board, notes, todos, diagrams, plan, presented } = workspace
  // Only diagrams are shown one by one. The other views, and a diagram view without a current
  // diagram, use null.
  const id = (view === 'diagram' && diagram?.id) || null
  // For diagrams the view and the id must both agree. If diagram a is on screen and b is open
  // here, this is false and the button offers to show b, which replaces a.
  const isShown = presented?.view === view && (view !== 'diagram' || presented.id === id)
  // A view that was emptied while it is shown can still be taken off.
  const mayShow = edit && assistant.isManager && (isShown || oxaViewHasContent(workspace, view))
  // Sends "none" to take the view off the screen, or else the open view with its id. On the board
  // that is the view "board" with a null id.
  const toggleShown = () => edit?.('present', isShown ? { view: 'none' } : { view, id })

  // The content is keyed by the view, so each change of tab mounts a new pane that starts at the
  // top and plays its entrance again. An archive leaves out empty tabs, but the content below
  // still follows `view`.
  return (
    <Tabs
      ref={panel}
      value={view}
      onValueChange={(next) => select(next as OxaWorkspaceView)}
      className="flex h-full min-h-0 flex-col"
    >
      <TabsList aria-label={t('Oxa’s workspace')} className="relative flex shrink-0 gap-0 rounded-xl">
        <span
          ref={marker}
          className="oxa-tab-marker absolute top-0 left-0 rounded-lg border border-highlight/35 bg-background shadow-sm dark:bg-highlight/15"
        />
        {OXA_WORKSPACE_VIEWS.filter((one) => !archived || oxaViewHasContent(workspace, one)).map((one) => (
          <Tab
            key={one}
            view={one}
            workspace={workspace}
            isCurrent={one === view}
            isUnseen={unseen.includes(one)}
          />
        ))}
      </TabsList>
      <TabsContent
        key={view}
        value={view}
        className="-mx-1 mt-2 min-h-0 flex-1 overflow-x-hidden overflow-y-auto p-1"
      >
        <ShowingRow isShown={isShown} onToggle={mayShow ? toggleShown : undefined} />
        <div className="[animation-duration:0.15s]! motion-safe:animate-rise">
          {view === 'board' && <OxaBoardView board={board} selfId={selfId} edit={edit} />}
          {view === 'notes' && <OxaNotesView blocks={notes.blocks} edit={edit} />}
          {view === 'todos' && <OxaTodoList todos={todos} selfId={selfId} edit={edit} />}
          {view === 'diagram' && (
            <OxaDiagramPanel diagrams={diagrams} current={diagram} onPick={pick} edit={edit} />
          )}
          {view === 'plan' && <OxaPlanView plan={plan} />}
        </div>
      </TabsContent>
    </Tabs>
  )
}
