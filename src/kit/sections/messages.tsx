/*
 * Lines up the ways to tell people that something happened, from a line of text inside a panel to
 * a notice that fills a card. The whole section is fixed markup without state, so the buttons in
 * it lead nowhere.
 */
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ErrorText } from '@/components/ui/ErrorText'
import { NoticePanel } from '@/components/ui/NoticePanel'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen, SpecimenGrid } from '../Specimen'

function Messages() {
  // The alerts differ in which optional parts they have: title, action, icon and dismiss button.
  // Two of them pass an empty onDismiss, which is there to show the dismiss control; no state here
  // would take the alert out of the page. The one with LONG_TEXT also turns its icon off, so it
  // shows how text alone wraps. Both notices sit in a Card and take their button as children,
  // while an Alert takes its button through the action prop.
  return (
    <div className="flex flex-col gap-6">
      <SpecimenGrid>
        <Alert>That password doesn’t match this account.</Alert>
        <Alert severity="warning" title="Your camera is off">
          People hear you, but they don’t see you.
        </Alert>
        <Alert severity="info" title="A new version is ready" onDismiss={() => {}}>
          Reload when it suits you.
        </Alert>
        <Alert
          title="The stream stopped"
          action={
            <Button size="sm" variant="outline">
              Try again
            </Button>
          }
        >
          The destination closed the connection.
        </Alert>
        <Alert severity="warning" icon={false} onDismiss={() => {}}>
          {LONG_TEXT}
        </Alert>
        <Specimen name="Inside a panel">
          <ErrorText>We couldn’t load the recordings.</ErrorText>
          <ErrorText severity="warning">Two of five uploads are still waiting.</ErrorText>
        </Specimen>
      </SpecimenGrid>
      <div className="grid gap-4 lg:grid-cols-2">
        <Card>
          <NoticePanel
            title="Unable to load"
            message="The server didn’t answer. Your changes are kept."
            severity="error"
          >
            <Button>Try again</Button>
          </NoticePanel>
        </Card>
        <Card>
          <NoticePanel
            title="This event has ended"
            message="The replay will be here in a few minutes."
            severity="info"
          >
            <Button variant="outline">Back to events</Button>
          </NoticePanel>
        </Card>
      </div>
    </div>
  )
}

export const section: KitSection = {
  id: 'messages',
  title: 'Messages',
  about:
    'What happened, what it means, what to do. An alert stands in the page, a notice stands for the page.',
  order: 320,
  Content: Messages,
}
