import { addDiagnosticBreadcrumb, captureDiagnosticMessage, getCrashReporter } from '../logging/diagnostics'

const MAX_BREADCRUMBS = 10

let isInstalled = false
let occurrence = 0

/** A node as a report names it: "div#stage.tile.big". */
function describeDomNode(node: Node | null | undefined): string {
  if (!node) return String(node)
  const { id, className } = node as Partial<Element>
  const classes = typeof className === 'string' ? className.split(/\s+/).filter(Boolean) : []
  const name = node.nodeName?.toLowerCase() || 'node'
  return name + (id ? `#${id}` : '') + classes.map((word) => `.${word}`).join('')
}

/** Tells the crash reporter about a refused insertion, a few times only: one page can cause thousands. */
function reportDetachedInsert(parent: Node, newNode: Node, referenceNode: Node): void {
  occurrence += 1
  const reporter = getCrashReporter()
  if (!reporter) return
  const data = {
    parent: describeDomNode(parent),
    newNode: describeDomNode(newNode),
    referenceNode: describeDomNode(referenceNode),
    occurrence,
  }
  if (reporter.addBreadcrumb) {
    if (occurrence > MAX_BREADCRUMBS) return
    addDiagnosticBreadcrumb({
      category: 'safe-dom-guard',
      message: 'insertBefore reference node detached',
      level: 'warning',
      type: 'debug',
      data,
    })
  } else if (occurrence === 1) {
    captureDiagnosticMessage('safeDomMutations: insertBefore reference node detached (fallback)', {
      level: 'warning',
      tags: { safe_dom_guard: 'insertBefore' },
      extra: data,
    })
  }
}

/**
 * Page translators and extensions move nodes that React still owns, and React's next change would then throw and
 * blank the page. A change that no longer fits is left out instead.
 */
export function installSafeDomMutations(): void {
  if (isInstalled) return
  isInstalled = true
  const { removeChild, insertBefore } = Node.prototype

  Node.prototype.removeChild = function removeChildSafely<Child extends Node>(
    this: Node,
    child: Child,
  ): Child {
    if (child && child.parentNode !== this) return child
    return removeChild.call(this, child) as Child
  }

  Node.prototype.insertBefore = function insertBeforeSafely<Child extends Node>(
    this: Node,
    newNode: Child,
    referenceNode: Node | null,
  ): Child {
    if (referenceNode && referenceNode.parentNode !== this) {
      reportDetachedInsert(this, newNode, referenceNode)
      return newNode
    }
    return insertBefore.call(this, newNode, referenceNode) as Child
  }
}
