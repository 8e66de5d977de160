import { afterAll } from 'vitest'
import { endPrograms } from './start-program.ts'

afterAll(endPrograms)
