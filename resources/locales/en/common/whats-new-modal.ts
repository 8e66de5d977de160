export const whatsNewModal = {
  title: "What's new",
  version: 'Version {{version}}',
  close: 'Close',
  doNotShowAgain: 'Do not show again',
  openHelp: 'Open help',
  volume: {
    title: 'Volume measurement',
    intro: 'Measure how large a finding is, in cm³.',
    b1: 'ABC/2: three diameters give a quick estimate.',
    b2: 'Slice-by-slice outline: draw the edge on some slices, the others are filled in.',
    b3: 'Semi-automatic: click into the finding and let it grow.',
    b4: 'Check the result in 3D before you save it.',
    b5: 'Saved measurements stay on this computer and come back with the study.',
  },
  tof: {
    title: 'Vessels in 3D',
    intro: 'MR angiography (TOF, MRA, MRV) opens in the 3D window as vessels.',
    b1: 'MIP shows the brightest points, so vessels stand out.',
    b2: 'Turn them freely or jump to a standard view.',
    b3: 'Cut away what is in the way.',
  },
} as const
