document.body.style.background = '#0b1220'
export {}
