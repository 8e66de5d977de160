/** Checks every import against the table of which folder may import which, and that neither files nor folders import each other in a circle. */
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

/** The pages from the top floor down: a folder knows those below it, through their index.ts. */
const PAGE_FLOORS = [
  'app', 'workspace', 'mpr', 'volume3d', 'curved-mpr', 'volume-window', 'export', 'objects', 'volume-measure', 'dialogs', 'help', 'session',
  'leaving', 'viewer', 'lesions', 'tools', 'analytics', 'imaging', 'splash', 'ui',
]

/** The imaging toolkit has many quirks, so only renderer/imaging and a feature's own engine may use it directly. */
const TOOLKIT = /^(@cornerstonejs|@kitware)\//
const MAY_USE_TOOLKIT = /^renderer\/(imaging|[^/]+\/engine)\//

const isBelow = (file, folder) => file.startsWith(`${folder}/`)
const folderOf = (file, depth) => file.split('/').slice(0, depth).join('/')

function faultOfPackage(file, name) {
  if (!TOOLKIT.test(name) || !isBelow(file, 'renderer') || MAY_USE_TOOLKIT.test(file)) return undefined
  return 'the toolkit is used through renderer/imaging'
}

function faultOf(file, target) {
  const own = folderOf(file, 1)
  if (target.endsWith('.css') && path.posix.dirname(file) !== path.posix.dirname(target)) return 'a style sheet belongs to its own folder'
  if (!isBelow(target, own)) {
    const allowed = target === 'package.json' || ALLOWED[own].some((folder) => isBelow(target, folder))
    return allowed ? undefined : `${own} may not import ${folderOf(target, 1)}`
  }
  if (own === 'main' && folderOf(file, 2) !== file && isBelow(target, 'main/platform') && !isBelow(file, 'main/platform')) {
    return 'only main/platform knows which desktop it runs on'
  }
  if (own !== 'renderer' || folderOf(file, 2) === folderOf(target, 2)) return undefined
  const [from, to] = [file, target].map((each) => PAGE_FLOORS.indexOf(each.split('/')[1]))
  if (from < 0 || to < 0) return 'the folder is missing among the floors of the pages'
  if (to < from) return `${PAGE_FLOORS[from]} stands below ${PAGE_FLOORS[to]}`
  return /^renderer\/[^/]+\/index\.tsx?$/.test(target) ? undefined : 'a neighbour folder is used through its index.ts'
}

/** The file that is imported, or undefined for a package. */
function resolveImport(file, request) {
  if (request.startsWith('#')) return request.slice(1)
  return request.startsWith('.') ? path.posix.join(path.posix.dirname(file), request) : undefined
}

/** The groups of nodes that all lead to each other, found by Tarjan's algorithm for strongly connected components. */
function findCircles(graph) {
  const circles = []
  const order = new Map()
  const lowest = new Map()
  const stack = []
  const visit = (node) => {
    order.set(node, order.size)
    lowest.set(node, order.get(node))
    stack.push(node)
    for (const target of graph.get(node) ?? []) {
      if (!order.has(target)) visit(target)
      if (stack.includes(target)) lowest.set(node, Math.min(lowest.get(node), lowest.get(target)))
    }
    if (lowest.get(node) !== order.get(node)) return
    const group = stack.splice(stack.indexOf(node))
    if (group.length > 1) circles.push(group)
  }
  for (const node of graph.keys()) if (!order.has(node)) visit(node)
  return circles
}

/** The graph of folders: one leads to another when any of its files imports one there. */
function foldersOf(graph) {
  const folders = new Map()
  for (const [file, targets] of graph) {
    const from = path.posix.dirname(file)
    const known = folders.get(from) ?? new Set()
    folders.set(from, known)
    for (const target of targets) if (path.posix.dirname(target) !== from) known.add(path.posix.dirname(target))
  }
  return folders
}

/** Everything that a file imports: code, types and style sheets. */
async function requestsOf(file, source) {
  if (file.endsWith('.css')) return [...source.matchAll(/(?:@import|\bfrom)\s+['"]([^'"]+)/g)].map(([, request]) => request)
  const { parseSync } = await import('rolldown/utils')
  const { staticImports, staticExports } = parseSync(file, source).module
  return [
    ...staticImports.map(({ moduleRequest }) => moduleRequest.value),
    ...staticExports.flatMap(({ entries }) => entries.flatMap(({ moduleRequest }) => moduleRequest?.value ?? [])),
    // `import(…)` loads code while the program runs, and also names types.
    ...[...source.matchAll(/\bimport\(\s*['"]([^'"]+)/g)].map(([, request]) => request),
  ]
}

/** One line for each fault. */
export async function findImportFaults() {
  const faults = []
  const graph = new Map()
  const files = Object.keys(ALLOWED).flatMap((folder) =>
    readdirSync(path.join(root, folder), { recursive: true }).map((file) => `${folder}/${file.replaceAll('\\', '/')}`),
  )
  for (const file of files.filter((each) => /\.(tsx?|css)$/.test(each) && !each.includes('.test.'))) {
    const targets = new Set()
    for (const request of new Set(await requestsOf(file, readFileSync(path.join(root, file), 'utf8')))) {
      const target = resolveImport(file, request.replace(/\?.*$/, ''))
      const exists = !target || existsSync(path.join(root, target))
      const fault = !exists ? 'there is no such file' : target ? faultOf(file, target) : faultOfPackage(file, request)
      if (fault) faults.push(`${file} imports ${target ?? request}: ${fault}`)
      if (target) targets.add(target)
    }
    graph.set(file, targets)
  }
  const circles = [...findCircles(graph), ...findCircles(foldersOf(graph))]
  return [...faults, ...circles.map((circle) => `Imports run in a circle: ${circle.join(', ')}`)]
}
