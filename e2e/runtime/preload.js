/* oxlint-disable no-undef -- in scope wherever the runtime runs this script */
pageTransport.expose('transport', pageTransport)
// A comment at the end, as compilers leave it
