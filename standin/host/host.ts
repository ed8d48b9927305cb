document.title = 'Stand-in'
