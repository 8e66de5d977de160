/** Holds the table of who may import whom, and that no imports run in a circle. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'

const root = path.resolve(import.meta.dirname, '..')

/** What the files of each folder may import besides their own folder. */
const ALLOWED = {
  shared: [],
  bridge: ['shared'],
  workers: ['shared'],
  resources: ['shared'],
  main: ['shared', 'bridge', 'resources', 'workers/header-parse'],
  renderer: ['shared', 'bridge', 'resources', 'workers'],
}
/** Parts of the pages that every feature builds on; they know no feature. */
const PAGE_FOUNDATIONS = ['renderer/ui', 'renderer/imaging']

const isBelow = (file, folder) => file.startsWith(`${folder}/`)
const folderOf = (file, depth) => file.split('/').slice(0, depth).join('/')

function faultOf(file, target) {
  const own = folderOf(file, 1)
  if (!isBelow(target, own)) {
    const allowed = target === 'package.json' || ALLOWED[own].some((folder) => isBelow(target, folder))
    return allowed ? undefined : `${own} may not import ${folderOf(target, 1)}`
  }
  if (own === 'main' && file !== 'main/index.ts' && isBelow(target, 'main/platform') && !isBelow(file, 'main/platform')) {
    return target === 'main/platform/desktop.ts' ? undefined : 'only main/platform knows which desktop it runs on'
  }
  if (own !== 'renderer' || folderOf(file, 2) === folderOf(target, 2)) return undefined
  const isFoundation = (each) => PAGE_FOUNDATIONS.includes(folderOf(each, 2))
  if (isFoundation(file) && !isFoundation(target)) return 'the foundations of the pages know no feature'
  const isPublic = /^renderer\/[^/]+\/index\.tsx?$/.test(target) || target.endsWith('.css')
  return isPublic ? undefined : 'a neighbour folder is used through its index.ts'
}

function resolveImport(file, request) {
  if (request.startsWith('#')) return request.slice(1)
  return request.startsWith('.') ? path.posix.join(path.posix.dirname(file), request) : undefined
}

/** Each strongly connected group of files, found by Tarjan's algorithm. */
function findCircles(graph) {
  const circles = []
  const order = new Map()
  const lowest = new Map()
  const stack = []
  const visit = (file) => {
    order.set(file, order.size)
    lowest.set(file, order.get(file))
    stack.push(file)
    for (const target of graph.get(file) ?? []) {
      if (!order.has(target)) visit(target)
      if (stack.includes(target)) lowest.set(file, Math.min(lowest.get(file), lowest.get(target)))
    }
    if (lowest.get(file) !== order.get(file)) return
    const group = stack.splice(stack.indexOf(file))
    if (group.length > 1) circles.push(group)
  }
  for (const file of graph.keys()) if (!order.has(file)) visit(file)
  return circles
}

/** One line for each fault. */
export async function findImportFaults() {
  const { parseSync } = await import('rolldown/utils')
  const faults = []
  const graph = new Map()
  const files = Object.keys(ALLOWED).flatMap((folder) =>
    readdirSync(path.join(root, folder), { recursive: true }).map((file) => `${folder}/${file.replaceAll('\\', '/')}`),
  )
  for (const file of files.filter((each) => /\.tsx?$/.test(each) && !each.includes('.test.'))) {
    const source = readFileSync(path.join(root, file), 'utf8')
    const { staticImports, staticExports, dynamicImports } = parseSync(file, source).module
    const requests = [
      ...staticImports.map(({ moduleRequest }) => moduleRequest.value),
      ...staticExports.flatMap(({ entries }) => entries.flatMap(({ moduleRequest }) => moduleRequest?.value ?? [])),
      ...dynamicImports.map(({ moduleRequest }) => source.slice(moduleRequest.start + 1, moduleRequest.end - 1)),
    ]
    const targets = new Set()
    for (const request of new Set(requests)) {
      const target = resolveImport(file, request.replace(/\?.*$/, ''))
      if (!target) continue
      const fault = existsSync(path.join(root, target)) ? faultOf(file, target) : 'there is no such file'
      if (fault) faults.push(`${file} imports ${target}: ${fault}`)
      targets.add(target)
    }
    graph.set(file, targets)
  }
  return [...faults, ...findCircles(graph).map((circle) => `Imports run in a circle: ${circle.join(', ')}`)]
}
