/** Every indicator. Each registers itself. */
import './shock_bears'
import './shock_macd'
import './shock_rsi'
import './trend_ma'
