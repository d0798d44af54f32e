// Runs in an older generated page, whose scripts read a token and wrap it in hsl() themselves.
/* global TOKENS */
const styles = window.CSSStyleDeclaration?.prototype
const read = styles?.getPropertyValue
const TRIPLET = /^\s*-?[\d.]+\s+-?[\d.]+%\s+-?[\d.]+%(?:\s*\/\s*[\d.]+%?)?\s*$/
/**
 * Keyed by the colour's text and not by the token, so a token whose value changes gets a fresh
 * entry.
 */
const triplets = new Map()
let context

const toTriplet = (color) => {
  try {
    if (!CSS.supports('color', color)) return color
    context ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })
    context.clearRect(0, 0, 1, 1)
    context.fillStyle = '#000'
    context.fillStyle = color
    // Painting one pixel lets the browser turn any colour notation it supports into plain red,
    // green, blue and alpha bytes. Alpha is read but not used.
    context.fillRect(0, 0, 1, 1)
    const [red, green, blue] = [...context.getImageData(0, 0, 1, 1).data].map((channel) => channel / 255)
    const max = Math.max(red, green, blue)
    const min = Math.min(red, green, blue)
    const spread = max - min
    const lightness = (max + min) / 2
    // With no spread the colour is a grey: saturation stays 0, and the hue's division by zero is
    // thrown away further down.
    const saturation = spread && spread / (lightness > 0.5 ? 2 - max - min : max + min)
    let sixths = (red - green) / spread + 4
    if (max === red) sixths = (green - blue) / spread + (green < blue ? 6 : 0)
    else if (max === green) sixths = (blue - red) / spread + 2
    // For #ff8000 the channels are 1, 0.502 and 0, so lightness is 0.5, saturation 1 and the hue
    // 0.502 sixths, which gives "30 100% 50%".
    return `${Math.round(spread && sixths * 60)} ${Math.round(saturation * 100)}% ${Math.round(lightness * 100)}%`
  } catch {
    return color
  }
}

if (read) {
  styles.getPropertyValue = function (name) {
    const value = read.call(this, name)
    // Other properties, empty values and values that already are triplets pass through untouched.
    if (!value || !TOKENS.includes(name) || TRIPLET.test(value)) return value
    if (!triplets.has(value)) triplets.set(value, toTriplet(value.trim()))
    return triplets.get(value)
  }
}
