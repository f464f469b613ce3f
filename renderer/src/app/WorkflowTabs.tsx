import { type KeyboardEvent, useEffect, useState } from 'react'
import { api, readScreenAgain } from '../shared/api'
import { useReturnToWindow } from '../shared/hooks/useReturnToWindow'
import { useT } from '../shared/i18n'
import { type ProjectPurpose, projectPurpose } from '../shared/project/project'
import { ACTIVE_PROJECT_CHANGED_EVENT, notifyActiveProjectChanged } from '../shared/project/projectEvents'
import { projectRecordId } from '../shared/project/projectList'
import { asRecord, str } from '../shared/records/record'
import { navigate, type RouteId, visibleWorkflowTabs } from './routes'

interface WorkflowTabsProps {
  activeRoute: RouteId
  /** The screen is wanted, whatever the active project is for. */
  stays: boolean
}

/** The steps of the active project; its purpose decides which. */
export function WorkflowTabs({ activeRoute, stays }: WorkflowTabsProps) {
  const t = useT()
  const { purpose, name, known } = useActiveProject(activeRoute)
  const tabs = visibleWorkflowTabs(purpose)
  const belongs = tabs.some(({ route }) => route === activeRoute)

  // Not before the purpose is known: a link straight to a screen of another kind of project would bounce.
  useEffect(() => {
    if (known && !belongs && !stays) navigate('workspace')
  }, [known, belongs, stays])

  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs may move the active one out of sight.
  useEffect(() => {
    const showActiveTab = () => {
      const tab = document.getElementById(tabId(activeRoute))
      if (tab) scrollWorkflowTabIntoView(tab)
    }
    showActiveTab()
    window.addEventListener('resize', showActiveTab)
    return () => window.removeEventListener('resize', showActiveTab)
  }, [activeRoute, purpose])

  return (
    <div className="workflow-bar">
      <div className="workflow-tabs" role="tablist" aria-label={t('nav.projects')} aria-busy={!known}>
        {tabs.map(({ route, label }) => {
          const active = route === activeRoute
          return (
            <a
              key={route}
              id={tabId(route)}
              className="workflow-tabs__tab"
              href={`#/${route}`}
              role="tab"
              aria-selected={active}
              aria-current={active ? 'page' : undefined}
              tabIndex={active ? 0 : -1}
              onKeyDown={(event) =>
                handleWorkflowTabKeyDown(
                  event,
                  route,
                  tabs.map((tab) => tab.route),
                )
              }
            >
              {t(label)}
            </a>
          )
        })}
      </div>
      <div className="workflow-bar__project">
        {name && <strong title={name}>{name}</strong>}
        <a href="#/project">{t('topbar.backToProjects')}</a>
      </div>
    </div>
  )
}

interface ActiveProject {
  id: string
  purpose: ProjectPurpose
  /** Empty when there is none. */
  name: string
}

const READ_AGAIN_MS = 2000
const FAILED = Symbol('failed')

/** Read with every screen: another program may open or delete projects, too. */
function useActiveProject(activeRoute: RouteId) {
  // Without an answer the tabs of the most common kind of project still lead somewhere, but take no screen away.
  const [project, setProject] = useState<ActiveProject & { known: boolean }>({
    id: '',
    purpose: 'ai_training',
    name: '',
    known: false,
  })

  // Else what is recorded or trained on this screen would go to the project that another program has opened.
  useReturnToWindow(async () => {
    const reply = await api.getActiveProject().catch(() => FAILED)
    if (reply === FAILED || !project.known || projectRecordId(asRecord(reply)) === project.id) return
    notifyActiveProjectChanged()
    readScreenAgain()
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: each screen is a reason to read again.
  useEffect(() => {
    let latest = 0
    async function read() {
      const mine = ++latest
      const reply = await api.getActiveProject().catch(() => FAILED)
      if (latest !== mine) return
      if (reply === FAILED) {
        setTimeout(() => latest === mine && read(), READ_AGAIN_MS)
        return
      }
      const record = asRecord(reply)
      setProject({
        id: projectRecordId(record),
        purpose: projectPurpose(record),
        name: str(record.name, ''),
        known: true,
      })
    }
    void read()
    window.addEventListener(ACTIVE_PROJECT_CHANGED_EVENT, read)
    return () => {
      latest = -1
      window.removeEventListener(ACTIVE_PROJECT_CHANGED_EVENT, read)
    }
  }, [activeRoute])

  return project
}

function handleWorkflowTabKeyDown(event: KeyboardEvent, focused: RouteId, tabs: readonly RouteId[]): void {
  const route = workflowTabForKey(event.key, focused, tabs)
  if (!route) return
  event.preventDefault()
  navigate(route)
  // After the screen has changed, which may take the focus.
  setTimeout(() => {
    const tab = document.getElementById(tabId(route))
    tab?.focus({ preventScroll: true })
    if (tab) scrollWorkflowTabIntoView(tab)
  })
}

/** The tab that a key leads to from the focused one; none for a key that is not the strip's. */
export function workflowTabForKey(key: string, focused: RouteId, tabs: readonly RouteId[]): RouteId | undefined {
  const index = Math.max(0, tabs.indexOf(focused))
  switch (key) {
    case 'ArrowRight':
    case 'ArrowDown':
      return tabs[(index + 1) % tabs.length]
    case 'ArrowLeft':
    case 'ArrowUp':
      return tabs.at(index - 1)
    case 'Home':
      return tabs[0]
    case 'End':
      return tabs.at(-1)
    default:
      return undefined
  }
}

function scrollWorkflowTabIntoView(tab: HTMLElement): void {
  const strip = tab.parentElement!
  const origin = strip.getBoundingClientRect().left - strip.scrollLeft
  const left = (element: Element) => element.getBoundingClientRect().left - origin
  strip.scrollLeft = tabStripOffset({
    tabLeft: left(tab),
    tabWidth: tab.offsetWidth,
    visibleWidth: strip.clientWidth,
    contentWidth: strip.scrollWidth,
    stops: Array.from(strip.children, left),
  })
}

interface TabStripMeasures {
  tabLeft: number
  tabWidth: number
  visibleWidth: number
  contentWidth: number
  /** Where the tabs begin. */
  stops: readonly number[]
}

const MARGIN = 8

/** Puts the tab near the middle, with a whole tab at the left edge, and never quite against an edge. */
export function tabStripOffset({ tabLeft, tabWidth, visibleWidth, contentWidth, stops }: TabStripMeasures): number {
  const greatest = Math.max(0, contentWidth - visibleWidth)
  const centred = Math.max(0, tabLeft - (visibleWidth - tabWidth) / 2)
  const snapped = stops.map((stop) => Math.max(0, stop)).findLast((stop) => stop <= centred) ?? centred
  const tabRight = tabLeft + tabWidth
  let offset = Math.min(snapped, greatest)
  if (tabLeft < offset + MARGIN) offset = tabLeft - MARGIN
  else if (tabRight > offset + visibleWidth - MARGIN) offset = tabRight - visibleWidth + MARGIN
  return Math.min(greatest, Math.max(0, offset))
}

const tabId = (route: RouteId) => `workflow-tab-${route}`
