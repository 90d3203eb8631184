export interface StandardVideoBackground {
  id: string;
  label: string;
  /** A PNG of 32 × 18 pixels: stretched to a video frame, a soft gradient loses nothing. */
  image: string;
}

/** In the order in which they are offered; the first is the default. */
export const standardVideoBackgrounds: readonly [StandardVideoBackground, ...StandardVideoBackground[]] = [
  {
    id: "black",
    label: "Чёрный",
    image:
      "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAAAIElEQVR42mNkZedmoCVgHLVg1IJRC0YtGLVg1AJ6WAAAFowBsRVmKvIAAAAASUVORK5CYII=",
  },
  {
    id: "charcoal-gradient",
    label: "Угольный",
    image:
      "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAAAyklEQVR42q1VawuDMAxsPmw++rRW3Yv9/585BhukdQkhDrEid7lL0xjh1FkDAMagtbmOoefeYVxtgOPRCtANHr/XUqT0DzJl0I+BNGg30Abz0p/HYKORF1pj4JLyJAnpljz6zEqTBlWyDNmGmc9dUocKbaRcLJilO0kSBQM+Lt9t/U26AkJaiVaRGvBNAXHauBZC0rIPe2eQ8qWJIZNVjSZI81VTaJnB+57K7eAwMDw5L3eBNBpNVDUog3l9UAb6fwCGy/YUzgYd+gIo6gbrWNGyyAAAAABJRU5ErkJggg==",
  },
  {
    id: "slate-gradient",
    label: "Сланец",
    image:
      "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAABBElEQVR42pVUCQrCQAycPENR8aj11npQFBFFRBHx/98R0Wqym2a3Cy1LyDE7mYRqnQURgYoDdv/awT4Szr87NOPn1HtLkUmkEpFuCq8ez/F3biSrSojg5gWP8uoRNdNNmYdWD26KIG+tQW54MMT6OxTIkm1qj7ZwAsveYbQEft3CoTPZRSNy2VejOHXvX3e6jxYJyJSA3pJkfoDOLHREsbwVbPezY+GBKESlUoYu5XR5iu2kqAcjStiH63PccKFcyqa0RpuLFglLWmHeWPVxfpVSDiFS948hgen2Vl0kCEiL22e7e2i45P6JGS5unO8f/laE+Y5QSwTblB2eACog8sbaXgEvh9oP2Cp1ij8AAAAASUVORK5CYII=",
  },
  {
    id: "forest-gradient",
    label: "Лес",
    image:
      "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAAA9UlEQVR42rVU2Q6CMBDsfIEggoAHKIeA8Yj6/99muCotW1skhodutsNOZy8sIp8BYIwBrP8aDzfaqwGmMevjY9THwOBwwIoDXejuD1OMyArrELZ4+rFEaBKjFA072XS+XtTA6F8yR5CdbqWcDkK3rN/pNYKwzHbqKlE5lenVoluHk++VT5CbhGSV6EeinSIyrqREbyQaqzLWdL3JZIwxnNWtjmK52I+CFBi450QsF1lJiX6CIHiXlBx3wyYRMKQg75qZNwnHmIvG+pZrciruL8Mdx+nh30+zdpx2MvxH8Y8dx+kRPEsip/OXNr8KXxWbuuOmTMYb9EYKOP+LxOUAAAAASUVORK5CYII=",
  },
  {
    id: "graphite-gradient",
    label: "Графит",
    image:
      "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAABGElEQVR42p2UjW7CMAyE795jCEYHdHT8Fco2Me393ypTl8Fixw7ZIlWVpcsX2+eED5NHfi/8fLyGXsC/6SfTJonkLlBClOKOOISAEDidPSUCnwuhKotHNCI/cDZfFrkwOpPocn1I1ljBvGkzHfKm+1zc6ku5tx+bxTrdV8E1xAINWcFi1dlcWBZknbS4ok1ctpv/mSm5KvUxiCHb9e7Khe6M57zOUjRdncTnbl/JjSNVyR1TiCZ3m966luIc0B2SzFRVW+DL9mTnDctJzUXedDVR3O4H6DsgnCwNCfLOaDF3/as7JDBTL3OVKvBwfL973QvcXzcdh9gPl/TVqRsSw0xPzNP5o25I4DrpiaPJw9un84yUJqRe/wUwWOJeAJScdwAAAABJRU5ErkJggg==",
  },
];
