export const mpr = {
  planes: {
    axial: 'Axial',
    sagittal: 'Sagittal',
    coronal: 'Coronal',
  },
  errors: {
    load_failed: 'Could not load this series for MPR.',
    openFailed: 'MPR could not open. Returning to slice view.',
    unsupported_modality: 'MPR is not available for this modality.',
    localizer_series: 'Scout or localizer series cannot be used for MPR.',
    too_few_slices: 'This series is too short for MPR (need at least {{min}} slices).',
    missing_pixel_data: 'Some slices are missing image data.',
    inconsistent_geometry: 'Slice geometry is inconsistent — MPR cannot be built.',
    geometry: 'This series is not suitable for MPR / 3D: slice position data is missing or corrupt. 2D viewing continues to work.',
    bad_spacing: 'Cannot compute slice spacing for this series.',
    irregular_spacing: 'Slice spacing is uneven (missing or irregularly spaced slices), so MPR and 3D would look distorted and measurements would be wrong.',
    duplicate_positions: 'This series has repeated slice positions (several time points or acquisitions), so MPR and 3D are not available. Open one phase or one acquisition instead.',
    mr_thick_slices: '3D needs thin MR slices (2 mm or less). This series has thick slices, so the 3D image would look stepped.',
    mr_too_few_slices: '3D needs at least 60 MR slices.',
    mr_derived_series: 'This series is a MIP made by the scanner: each image is already a projection, so it cannot be built into 3D. Open the original series in 3D.',
  },
} as const
