/** The demo business's mark: a clean car. */
export const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="480" viewBox="0 0 120 120">
  <circle cx="60" cy="60" r="60" fill="#104872"/>
  <path fill="#fff" d="M18 76c0-9 5-13 14-15l9-14c2-3 5-5 9-5h22c4 0 7 2 9 5l7 13c9 1 14 5 14 13v7H18z"/>
  <path fill="#104872" d="M42 60l6-10c1-1 2-2 4-2h6v12zm21-12h8c2 0 3 1 4 2l5 10H63z"/>
  <g fill="#ff8c00" stroke="#104872" stroke-width="4"><circle cx="39" cy="81" r="10"/><circle cx="82" cy="81" r="10"/></g>
  <path fill="#ffaa00" d="M88 18l3 9 9 3-9 3-3 9-3-9-9-3 9-3z"/>
</svg>`
