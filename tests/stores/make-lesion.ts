import type { Polygon, VolumeResultRecord } from '../../shared/lesions/volume-records.ts'

const ring: Polygon = Array.from({ length: 2000 }, (_, index) => [index, Math.sin(index)] as const)

/** Large enough that writing it takes a moment. */
export function lesion(id: string, name = id): VolumeResultRecord {
  return {
    id,
    name,
    color: '#ff0000',
    method: 'slice',
    createdAt: '2024-01-01T00:00:00.000Z',
    volumeCm3: 1.5,
    seriesInstanceUID: '1.2.3.4',
    seriesDescription: 'T1',
    spacingMm: 1,
    spacingGrade: 'good',
    uncertainty: null,
    diameters: null,
    signal: null,
    voxelCount: 100,
    outlines: [{ sopInstanceUID: '1.2.3.4.5', outer: ring, holes: [] }],
  }
}
