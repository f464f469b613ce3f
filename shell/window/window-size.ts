export const WINDOW_SIZE = { width: 1440, height: 960 }
