/** Images of kinds that browsers don't draw, as ones that they do. */

/** The first page of the file. */
export async function convertTiffToPng(blob: Blob): Promise<Blob> {
  const { default: decoder } = await import('utif2')
  const bytes = await blob.arrayBuffer()
  const [page] = decoder.decode(bytes)
  if (!page) throw new Error("Couldn't read this TIFF image")
  // `decode` has only read the directory of pages. This step fills in the pixels and the size of
  // the page, so it has to come before both are used.
  decoder.decodeImage(bytes, page)
  const pixels = decoder.toRGBA8(page)
  const { width, height } = page
  if (!width || !height) throw new Error("Couldn't read this TIFF image")

  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const drawing = canvas.getContext('2d')
  if (!drawing) throw new Error("Couldn't draw this TIFF image")
  // `ImageData` takes four bytes for each pixel and throws if the length doesn't fit: 100 by 50
  // pixels need 20,000 bytes.
  drawing.putImageData(new ImageData(new Uint8ClampedArray(pixels), width, height), 0, 0)
  return new Promise((resolve, reject) => {
    // PNG is the default type here. The callback gets null when the canvas can't be encoded.
    canvas.toBlob((png) => (png ? resolve(png) : reject(new Error("Couldn't convert this TIFF image"))))
  })
}

export async function convertHeicToJpeg(blob: Blob): Promise<Blob> {
  const { heicTo } = await import('heic-to/csp')
  const images: Blob | Blob[] = await heicTo({ blob, type: 'image/jpeg', quality: 0.9 })
  // Of several images the first is taken; an empty list gives undefined and ends in the error
  // below.
  const image = Array.isArray(images) ? images[0] : images
  if (!image) throw new Error("Couldn't open this file")
  return image
}
