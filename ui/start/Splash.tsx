/** The page's own splash, carried on until there is something to show. */
export const Splash = () => (
  <div className="splash-screen" style={{ zIndex: 0 }}>
    <img src="./pictures/icon.svg" alt="" />
  </div>
)
