import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { describeApiErrorNotice, type ErrorNoticeData } from '../../../shared/api'
import { completePendingActiveTaskNavigation } from '../../../shared/arms/activeTaskNavigation'
import { insistOnStop, startArms } from '../../../shared/arms/armStop'
import { askWhetherAtWork } from '../../../shared/arms/armsQuestion'
import { type DeviceTask, taskIsEnding, taskRecord } from '../../../shared/arms/deviceTasks'
import { rememberGoneWork } from '../../../shared/arms/goneWork'
import { isHardwareReleasedRuntime } from '../../../shared/arms/hardwareSafety'
import type { Stops } from '../../../shared/arms/useStops'
import { useFollowed } from '../../../shared/hooks/useFollowed'
import { pushErrorToast } from '../../../shared/kit/toast'
import type { JsonObject } from '../../../shared/records/record'

interface DeviceTaskOptions {
  stops: Stops
  /** What has to be known before the end of a task is shown. */
  beforeEnd?: () => Promise<unknown>
  /** Told once of each task that was started here, when it has ended. */
  onEnd?: (record: JsonObject) => void
}

export type DeviceTaskControl = ReturnType<typeof useDeviceTask>

/** What this screen itself learns of one kind of work with the arms, and how it commands it. */
export function useDeviceTask(task: DeviceTask, { stops, beforeEnd, onEnd }: DeviceTaskOptions) {
  const [record, setRecord] = useState<JsonObject | null>(null)
  const startedHere = useRef(new Set<string>())
  // Counted outside the drawing cycle, so that an answer knows whether a newer one has overtaken it.
  const generation = useRef(0)
  const latestId = useRef('')

  const keep = useCallback(
    (next: JsonObject | null) => {
      generation.current++
      latestId.current = task.idOf(next)
      // Before the screen knows: it would drop what waits for the release.
      if (isHardwareReleasedRuntime(next)) completePendingActiveTaskNavigation()
      setRecord(next)
    },
    [task],
  )

  const tellEnd = useEffectEvent((ended: JsonObject) => onEnd?.(ended))
  useEffect(() => {
    if (record && task.isOver(record) && startedHere.current.delete(task.idOf(record))) tellEnd(record)
  }, [record, task])

  /** Null when the backend has no such task, or no longer. */
  async function stop(id: string): Promise<JsonObject | null> {
    const reply = await insistOnStop(
      id || String(task.goneCode),
      async () => (id ? task.stop(id) : task.stopActive?.()),
      () => isEnding(id),
    )
    const stopped = reply === null ? null : taskRecord(task, reply)
    // An answer that names no task says nothing about this one; the next look at it will.
    if (stopped === null || task.idOf(stopped)) keep(stopped)
    return stopped
  }

  async function isEnding(id: string): Promise<boolean> {
    // Before its start has arrived, arms at rest say nothing about the stop.
    if (!id) return (await askWhetherAtWork('device')).work?.isEnding === true
    const seen = await task.read(id).then(
      (reply) => taskRecord(task, reply),
      () => null,
    )
    return seen !== null && task.idOf(seen) === id && taskIsEnding(task, seen)
  }

  /** Null when it was stopped and nothing was heard of it. */
  async function start(send: () => Promise<unknown>): Promise<JsonObject | null> {
    const answer = await startArms({
      screen: 'device',
      send,
      async stop(answer) {
        const started = taskRecord(task, answer)
        if (!task.isOver(started)) await stop(task.idOf(started))
      },
    })
    if (answer === null) return null
    const started = taskRecord(task, answer)
    const id = task.idOf(started)
    if (!id) return started
    startedHere.current.add(id)
    // Seen at work long before this answer, it has been followed by its name.
    if (latestId.current !== id) keep(started)
    return started
  }

  /** Any other command. What it answers is out of date when a stop was asked for in the meantime. */
  async function command(send: () => Promise<unknown>): Promise<JsonObject> {
    const wasStopped = stops.watch()
    const answer = taskRecord(task, await send())
    if (task.isOver(answer)) await beforeEnd?.()
    if (task.idOf(answer) && !wasStopped()) keep(answer)
    return answer
  }

  return { task, record, keep, generation, beforeEnd, start, stop, command }
}

/** Follows a task; an empty id stands for none. Gives the reason while nobody can tell how the task stands. */
export function useDeviceTaskObservation(
  { task, keep, generation, beforeEnd }: DeviceTaskControl,
  id: string,
  onGone: () => unknown,
): ErrorNoticeData | null {
  const [failure, setFailure] = useState<{ id: string; notice: ErrorNoticeData } | null>(null)
  useFollowed({
    id,
    intervalMs: 1000,
    async read(id) {
      const record = taskRecord(task, await task.read(id))
      if (task.isOver(record)) await beforeEnd?.()
      return record
    },
    onSeen(record) {
      if (task.idOf(record) !== id) return
      keep(record)
      setFailure(null)
    },
    onFailure(error) {
      const notice = describeApiErrorNotice(error)
      if (notice.code !== task.goneCode) return setFailure({ id, notice })
      rememberGoneWork(id)
      keep(null)
      pushErrorToast(notice, { key: `device:gone:${id}` })
      onGone()
    },
    generation,
  })

  return failure !== null && failure.id === id ? failure.notice : null
}
